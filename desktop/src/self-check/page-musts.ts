/** Something a page must have: a script that tells whether it does, and what to say when not. */
export type Must = readonly [script: string, missing: string];

export const says = (sentence: string): string =>
  `document.body.innerText.includes(${JSON.stringify(sentence)})`;

export const has = (id: string): string => `document.getElementById('${id}') !== null`;

/** An operation that a bridge gives the page: "zuruDevivor.welcome.complete". */
export const offers = (operation: string): string =>
  `typeof globalThis.${operation.replaceAll('.', '?.')} === 'function'`;

/** Every stylesheet has arrived. The colours don't tell: some pages take those of the chart. */
export const isStyled = `[...document.querySelectorAll('link[rel=stylesheet]')]
  .every(({ sheet }) => sheet?.cssRules.length > 0)`;

/** A script that gives the words of everything that is missing. */
export const missingOf = (musts: readonly Must[]): string =>
  `[${musts
    .map(([script, missing]) => `...(${script} ? [] : [${JSON.stringify(missing)}])`)
    .join(', ')}]`;
