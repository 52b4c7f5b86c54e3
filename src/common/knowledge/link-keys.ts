// A document's key is `<kb>/<id>`. Within its own base, a link may name its target by the id alone.

/** The key of a link's target, for a link that stands in the base `kbId`. */
export function entryLinkKey(to: string, kbId: string): string {
  const target = to.trim();
  return target && kbId && !target.includes('/') ? `${kbId}/${target}` : target;
}

export function splitKey(key: string): { kb: string; id: string } {
  const slash = key.indexOf('/');
  return { kb: key.slice(0, Math.max(0, slash)), id: key.slice(slash + 1) };
}
