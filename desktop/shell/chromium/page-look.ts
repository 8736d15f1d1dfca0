/** Answers the theme of the site's design tokens that a page wears, as class names. */
export const LOOK_SCRIPT = `(() => {
  const themed = document.querySelector('.theme-rednight, .theme-standard');
  return [...(themed?.classList ?? [])]
    .filter((name) => /^(theme|chart)-(rednight|standard|day|dusk|night)$/.test(name))
    .join(' ');
})()`;
