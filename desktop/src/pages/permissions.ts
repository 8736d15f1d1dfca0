/** Everything else a page might ask for is refused. */
const GRANTED_PERMISSIONS: readonly string[] = ['geolocation'];

/** Whether pages of an origin get a permission; only the application's own do. */
export function permissionCheckAllowed(
  permission: string,
  requestingOrigin: string,
  origin: string,
): boolean {
  return GRANTED_PERMISSIONS.includes(permission) && sameOrigin(requestingOrigin, origin);
}

function sameOrigin(one: string, other: string): boolean {
  const [first, second] = [one, other].map((origin) => origin.replace(/\/$/, ''));
  return first !== '' && first === second;
}
