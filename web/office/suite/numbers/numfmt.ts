import { builtinId, builtInFormats } from './built-in.ts';
import { DAYS, MONTHS } from './date-text.ts';
import { PALETTE, parse } from './format-code.ts';
import { category, decimals, isDate, isPercent, isTimeOnly, withDecimals } from './format-kind.ts';
import { format, text } from './format-value.ts';
import { fixed, general, r15 } from './general.ts';
import { dateToSerial, jsDateToSerial, serialToJSDate, serialToParts } from './serial-dates.ts';
import { parseInput, parseNumber } from './typed-input.ts';

/** The number formats as a page in that language offers them. The suite's own code imports the modules. */
export const createNumfmt = (language: string) => ({
  BUILTIN: builtInFormats(language),
  PALETTE,
  MONTHS,
  DAYS,
  parse,
  format,
  text,
  isDate,
  isTimeOnly,
  isPercent,
  decimals,
  category,
  withDecimals,
  builtinId,
  serialToParts,
  dateToSerial,
  jsDateToSerial,
  serialToJSDate,
  fixed,
  r15,
  general,
  parseInput,
  parseNumber,
});
