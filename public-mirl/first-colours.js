// Runs before the first picture: the chart opens in the colours that it was left in.
if (location.pathname.startsWith('/app/chart')) {
  try {
    const isRedNight = new URLSearchParams(location.search).get('theme') === 'rednight';
    const look = isRedNight
      ? 'theme-rednight chart-night'
      : localStorage.getItem('zavo.chart.lastLook');
    const [palette, theme, eink] = (look || '').split(' ');
    if (theme) document.documentElement.classList.add(palette, theme);
    if (eink) document.documentElement.dataset.eink = eink;
  } catch {
    // Without storage it opens in the system's colours.
  }
}
