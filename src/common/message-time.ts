const pad = (value: number, width = 2) => String(value).padStart(width, '0');

/** Local `YYYY-MM-DD HH:MM:SS`, or '' when the value is no time. */
export function localTimeText(value: string | number | null | undefined): string {
  const date = new Date(value || Number.NaN);
  if (Number.isNaN(date.getTime())) return '';
  const day = `${pad(date.getFullYear(), 4)}-${pad(date.getMonth() + 1)}-${pad(date.getDate())}`;
  return `${day} ${pad(date.getHours())}:${pad(date.getMinutes())}:${pad(date.getSeconds())}`;
}

/** A time stamp for a row of text; what does not parse is shown as it is, cut to the same width. */
export function formatMessageTime(value: string | number | null | undefined): string {
  return localTimeText(value) || String(value || '-').slice(0, 19);
}
