/**
 * Writes a date as the text of a slide's date field. `fmtDate` picks a form by its id, and the
 * forms are put together from small helpers that read the date in local time. The month and
 * weekday tables follow the numbering of `getMonth` and `getDay`, both from 0, so their order must
 * stay, with Sunday first.
 */
const MONTHS = [
  'January',
  'February',
  'March',
  'April',
  'May',
  'June',
  'July',
  'August',
  'September',
  'October',
  'November',
  'December',
];
const WEEKDAYS = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'];

const two = (n: number) => String(n).padStart(2, '0');
const monthOf = (date: Date) => MONTHS[date.getMonth()] ?? '';
const short = (date: Date) => monthOf(date).slice(0, 3);
/**
 * 2005 leaves 5, which is padded to "05".
 */
const year2 = (date: Date) => two(date.getFullYear() % 100);
const numeric = (date: Date) => `${date.getMonth() + 1}/${date.getDate()}/${date.getFullYear()}`;
const minute = (date: Date) => two(date.getMinutes());
const minuteSecond = (date: Date) => `${minute(date)}:${two(date.getSeconds())}`;
/**
 * Hours 0 and 12 both leave 0, which is shown as 12; 15 becomes 3.
 */
const hour12 = (date: Date) => date.getHours() % 12 || 12;
const half = (date: Date) => (date.getHours() < 12 ? 'AM' : 'PM');

/** The date fields of slides, by their type. They are English in every language. */
const FORMS: Record<string, (date: Date) => string> = {
  datetime1: numeric,
  datetime2: (date) => `${WEEKDAYS[date.getDay()]}, ${monthOf(date)} ${date.getDate()}, ${date.getFullYear()}`,
  datetime3: (date) => `${date.getDate()} ${monthOf(date)} ${date.getFullYear()}`,
  datetime4: (date) => `${monthOf(date)} ${date.getDate()}, ${date.getFullYear()}`,
  datetime5: (date) => `${two(date.getDate())}-${short(date)}-${year2(date)}`,
  datetime6: (date) => `${monthOf(date)} ${year2(date)}`,
  datetime7: (date) => `${short(date)}-${year2(date)}`,
  datetime8: (date) => `${numeric(date)} ${hour12(date)}:${minute(date)} ${half(date)}`,
  datetime9: (date) => `${numeric(date)} ${hour12(date)}:${minuteSecond(date)} ${half(date)}`,
  datetime10: (date) => `${date.getHours()}:${minute(date)}`,
  datetime11: (date) => `${date.getHours()}:${minuteSecond(date)}`,
  datetime12: (date) => `${hour12(date)}:${minute(date)} ${half(date)}`,
  datetime13: (date) => `${hour12(date)}:${minuteSecond(date)} ${half(date)}`,
};

/**
 * The ids in the order in which `FORMS` lists them, so moving an entry there moves it here.
 */
export const DATE_FORMATS: readonly string[] = Object.keys(FORMS);

export function fmtDate(date: Date, id: string): string {
  // An unknown id gets the numeric form, such as 3/5/2024.
  return (FORMS[id] ?? numeric)(date);
}
