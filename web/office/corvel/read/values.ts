import { dateToSerial } from '../../../../src/common/number-formats/serial-dates.ts';
import type { CellValue, ErrorValue } from '../model/cell.ts';

const errors = new Map<string, ErrorValue>();

/** Equal errors are one object. */
export function errorValue(name: string): ErrorValue {
  const known = errors.get(name);
  if (known) return known;
  const value = Object.freeze({ e: name });
  errors.set(name, value);
  return value;
}

/** A date as some programs write it, "2024-03-01T12:00:00", as the number of its day. */
export function dateValue(text: string): CellValue {
  const [, date, time] = /^(?:(\d{4}-\d\d-\d\d))?T?(\d\d:\d\d(?::\d\d(?:\.\d+)?)?)?Z?$/.exec(text.trim()) ?? [];
  if (!date && !time) return text;
  const [year = 0, month = 0, day = 0] = (date ?? '').split('-').map(Number);
  const [hours = 0, minutes = 0, seconds = 0] = (time ?? '').split(':').map(Number);
  return (date ? dateToSerial(year, month, day, false) : 0) + (hours * 3600 + minutes * 60 + seconds) / 86_400;
}
