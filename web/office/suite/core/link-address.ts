/** The address that a typed text means: without a scheme, a mailbox if it looks like one, else a page. */
export function linkAddress(typed: string): string {
  if (/^[a-z][a-z\d+.-]*:/i.test(typed)) return typed;
  return /^[^\s@/]+@[^\s@/]+\.[^\s@/]+$/.test(typed) ? `mailto:${typed}` : `https://${typed}`;
}
