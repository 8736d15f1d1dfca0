/**
 * What is wrong with the path of a stored file, or null. Whatever could lead anywhere but to a file
 * under the store's root is refused, in the browser's store and in the desktop's alike.
 */
export function plainPathProblem(path: string): string | null {
  if (path === '') return 'empty path';
  if (path.startsWith('/'))
    return `absolute path "${path}" — OPFS paths are relative to the origin root`;
  for (const segment of path.split('/')) {
    if (segment === '') return `empty segment in "${path}"`;
    if (segment === '.' || segment === '..')
      return `"${segment}" segment in "${path}" — paths must be plain`;
  }
  return null;
}
