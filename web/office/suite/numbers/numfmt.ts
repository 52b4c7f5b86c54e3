import { builtinId, builtInFormats } from '../../../../src/common/number-formats/built-in.ts';
import { DAYS, MONTHS } from '../../../../src/common/number-formats/date-text.ts';
import { PALETTE, parse } from '../../../../src/common/number-formats/format-code.ts';
import {
  category,
  decimals,
  isDate,
  isPercent,
  isTimeOnly,
  withDecimals,
} from '../../../../src/common/number-formats/format-kind.ts';
import { format, text } from '../../../../src/common/number-formats/format-value.ts';
import { fixed, general, r15 } from '../../../../src/common/number-formats/general.ts';
import {
  dateToSerial,
  jsDateToSerial,
  serialToJSDate,
  serialToParts,
} from '../../../../src/common/number-formats/serial-dates.ts';
import { parseInput, parseNumber } from '../../../../src/common/number-formats/typed-input.ts';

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
