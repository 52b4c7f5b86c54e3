const DECIMAL = /^\s*\d+\s*$/;

function compareSegments(a: string, b: string): number {
  return DECIMAL.test(a) && DECIMAL.test(b) ? Number(a) - Number(b) : a.localeCompare(b);
}

/** Compares dotted versions segment by segment: numbers as numbers, the rest as text, a missing segment as 0. */
export function compareVersions(a: string, b: string): -1 | 0 | 1 {
  const left = a.split('.');
  const right = b.split('.');
  for (let i = 0; i < Math.max(left.length, right.length); i++) {
    const order = compareSegments(left[i] || '0', right[i] || '0');
    if (order) return order > 0 ? 1 : -1;
  }
  return 0;
}

interface Semver {
  major: number;
  minor: number;
  patch: number;
}

/** Three numbers. A suffix such as "-beta" is allowed, and dropped. */
export function parseSemver(version: string): Semver | null {
  const match = /^(\d+)\.(\d+)\.(\d+)(?:[-+].*)?$/.exec(version.trim());
  return match && { major: Number(match[1]), minor: Number(match[2]), patch: Number(match[3]) };
}

export function isSemver(version: string): boolean {
  return parseSemver(version) !== null;
}

/** Orders the versions of apps. What is no version comes before every version. */
export function compareSemver(a: string, b: string): -1 | 0 | 1 {
  const [left, right] = [parseSemver(a), parseSemver(b)];
  const order =
    left && right
      ? left.major - right.major || left.minor - right.minor || left.patch - right.patch
      : Number(left !== null) - Number(right !== null);
  return order > 0 ? 1 : order < 0 ? -1 : 0;
}
