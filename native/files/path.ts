/** The path as it was given, unless it could lead out of its folder: then it throws. */
export function insideFolder(path: string): string {
  const inside = !/[\\\0]/.test(path) && path.split('/').every((name) => name !== '' && name !== '.' && name !== '..');
  if (!inside) throw new Error(`"${path}" is no path inside the app's own folder`);
  return path;
}

/** Where a damaged file is moved to: the first name beside it that is still free. */
export function asidePath(path: string, isTaken: (path: string) => boolean): string {
  for (let count = 1; ; count++) {
    const aside = `${path}.damaged-${count}`;
    if (!isTaken(aside)) return aside;
  }
}
