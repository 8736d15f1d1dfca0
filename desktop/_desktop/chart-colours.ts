const KEY = 'zavo.chart.lastLook';

/** The window is as dark as the chart beside it, and follows it into the night. */
export function wearChartColours(): void {
  const root = document.documentElement;
  const wear = (look: string | null) => {
    const [palette = 'theme-standard', theme = ''] = (look ?? '').split(' ').filter(Boolean);
    root.className = `${palette} ${theme}`.trim();
    root.dataset.colours = 'chart';
  };
  wear(localStorage.getItem(KEY));
  addEventListener('storage', ({ key, newValue }) => {
    if (key === KEY) wear(newValue);
  });
}
