const FORMAT = { month: 'numeric', day: 'numeric', hour: '2-digit', minute: '2-digit' } as const;
/** Making one takes longer than using it for a whole list. */
const formatters = new Map<string, Intl.DateTimeFormat>();

/** The day and the time, short enough for a list. Empty for what is no date. */
export function fmtTime(iso: string | undefined, locale: string): string {
  const time = Date.parse(iso ?? '');
  if (Number.isNaN(time)) return '';
  const formatter = formatters.get(locale) ?? new Intl.DateTimeFormat(locale, FORMAT);
  formatters.set(locale, formatter);
  return formatter.format(time);
}
