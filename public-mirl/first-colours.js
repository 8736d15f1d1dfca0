// Runs before the first picture: a page opens in the colours that the chart was left in. By day that
// is the system's choice, so that a dark system sees no white.
try {
  const isRedNight =
    location.pathname.startsWith('/app/chart') &&
    new URLSearchParams(location.search).get('theme') === 'rednight';
  const look = isRedNight
    ? 'theme-rednight chart-night'
    : localStorage.getItem('zavo.chart.lastLook');
  const [palette, theme, eink] = (look || '').split(' ');
  if (theme && (theme !== 'chart-day' || eink)) {
    document.documentElement.classList.add(palette, theme);
  }
  if (eink) document.documentElement.dataset.eink = eink;
} catch {
  // Without storage it opens in the system's colours.
}
