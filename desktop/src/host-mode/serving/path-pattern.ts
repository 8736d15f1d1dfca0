/** Whether "navigation.*" and the like name a path. A "*" stands for any run of characters. */
export function pathMatches(pattern: string, path: string): boolean {
  const [first = '', ...rest] = pattern.split('*');
  const last = rest.pop();
  if (last === undefined) return pattern === path;
  const end = path.length - last.length;
  if (!path.startsWith(first) || !path.endsWith(last) || first.length > end) return false;
  let at = first.length;
  // The earliest place for each part leaves the most room for the others.
  for (const part of rest) {
    const found = path.indexOf(part, at);
    if (found < 0 || found + part.length > end) return false;
    at = found + part.length;
  }
  return true;
}
