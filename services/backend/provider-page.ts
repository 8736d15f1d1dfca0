/** The providers whose sign-in this page stands in for. */
export const PROVIDERS: Readonly<Record<string, string>> = { apple: 'Apple', google: 'Google' };

/**
 * Carried through the page as hidden fields, so that the post to the callback brings them along;
 * one that is missing goes as an empty value.
 */
const KEPT = ['provider', 'redirect_to', 'code_challenge', 'code_challenge_method'];

/**
 * Goes into the page unescaped, so it must stay free of a caller's text. light-dark() needs the
 * color-scheme line to pick its colours.
 */
const STYLE = `
:root { color-scheme: light dark; --line: #8886; --accent: light-dark(#0b5cad, #7db8f0); }
* { box-sizing: border-box; }
body { margin: 0; min-height: 100dvh; display: grid; place-items: center; padding: 16px;
  font: 16px/1.5 system-ui, sans-serif; background: light-dark(#eef1f4, #10151a); color: light-dark(#17202a, #dfe6ec); }
main { width: min(400px, 100%); padding: 24px; border-radius: 12px; background: light-dark(#fff, #1a2128); }
h1 { margin: 0; font-size: 22px; }
p { margin: 4px 0 20px; opacity: .8; }
p[role=alert] { opacity: 1; color: light-dark(#a3241b, #ff9d94); }
form { display: grid; gap: 12px; margin: 0; }
label { display: grid; gap: 4px; font-size: 14px; }
input, button { width: 100%; min-height: 48px; padding: 8px 14px; border: 1px solid var(--line);
  border-radius: 8px; font: inherit; color: inherit; background: transparent; }
button { cursor: pointer; }
button.main { border-color: transparent; background: var(--accent); color: light-dark(#fff, #10151a); font-weight: 600; }
button.known { text-align: left; }
button.known small { display: block; opacity: .75; overflow-wrap: anywhere; }
:focus-visible { outline: 3px solid var(--accent); outline-offset: 2px; }
hr { margin: 20px 0; border: 0; border-top: 1px solid var(--line); }`;

/** In place of the provider's own pages: one picks who to be. It works without scripts. */
export function providerPage(
  provider: string,
  fields: URLSearchParams,
  known: readonly { name: string; email: string }[],
  problem: string | null,
): string {
  const name = PROVIDERS[provider] ?? provider;
  const hidden = KEPT.map(
    (field) =>
      `<input type="hidden" name="${field}" value="${escapeHtml(fields.get(field) ?? '')}">`,
  ).join('');
  // Opened but not closed: each use below adds its own controls and the closing tag.
  const form = `<form method="post" action="/auth/v1/callback">${hidden}`;
  const people = known.map(
    (each) =>
      `<button class="known" name="known" value="${escapeHtml(`${each.email} ${each.name}`)}">` +
      `${escapeHtml(each.name)}<small>${escapeHtml(each.email)}</small></button>`,
  );
  // Puts back what was typed when the page is shown again with a problem.
  const typed = (field: string) => escapeHtml(fields.get(field) ?? '');
  // The known people have a form of their own, since the required fields of the second would keep
  // the browser from sending it. Cancel stands in the second form and skips that check by
  // formnovalidate.
  return `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>Sign in with ${name}</title>
<style>${STYLE}</style>
</head>
<body>
<main>
<h1>Sign in with ${name}</h1>
<p>This local page stands in for ${name}. Choose who to be.</p>
${problem ? `<p role="alert">${escapeHtml(problem)}</p>` : ''}
${people.length > 0 ? `${form}${people.join('')}</form><hr>` : ''}
${form}
<label>Name<input name="name" autocomplete="name" required value="${typed('name')}"></label>
<label>Email<input name="email" type="email" autocomplete="email" required value="${typed('email')}"></label>
<button class="main">Continue</button>
<button name="cancel" value="1" formnovalidate>Cancel</button>
</form>
</main>
</body>
</html>
`;
}

function escapeHtml(text: string): string {
  // One pass handles "&" along with the rest, so the "&" of a new escape isn't escaped again: a<b
  // becomes a&#60;b. Both quotes are covered because the results also stand inside attributes.
  return text.replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`);
}
