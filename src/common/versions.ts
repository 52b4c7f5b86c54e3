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
