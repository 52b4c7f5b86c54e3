// What a workbook's number formats make of a number.
import { builtInFormats } from '../../../../common/number-formats/built-in.ts';
import { isDate, isTimeOnly } from '../../../../common/number-formats/format-kind.ts';
import { text } from '../../../../common/number-formats/format-value.ts';
import { r15 } from '../../../../common/number-formats/general.ts';
import { type PackageFiles, textFile } from './package.ts';
import { attr, tags } from './xml-scan.ts';

/** The numbers of East Asian formats only occur in workbooks from there. */
const BUILT_IN = builtInFormats('zh-CN');

/** The format codes of the workbook's dates and times, by the style that a cell names. */
function dateCodes(files: PackageFiles): Map<string, string> {
  const xml = textFile(files, 'xl/styles.xml');
  const own = new Map(
    Array.from(tags(xml, 'numFmt'), ({ attrs }) => [attr(attrs, 'numFmtId'), attr(attrs, 'formatCode')]),
  );
  const styles = tags(tags(xml, 'cellXfs').next().value?.body ?? '', 'xf');
  const codes = Array.from(styles, ({ attrs }, index): [string, string] => {
    const id = attr(attrs, 'numFmtId');
    return [String(index), own.get(id) ?? BUILT_IN[Number(id)] ?? ''];
  });
  return new Map(codes.filter(([, code]) => isDate(code)));
}

/** As the cell shows it, but for dates of mere figures: they leave open which is the day, and the year finds them best. */
function dateText(code: string, serial: number, date1904: boolean): string {
  const shown = text(code, serial, { date1904 });
  if (isTimeOnly(code) || /(?![AP]M)\p{L}{2}|[\u3000-\u9fff]/u.test(shown)) return shown;
  return text(/h/i.test(code) ? 'yyyy-mm-dd hh:mm' : 'yyyy-mm-dd', serial, { date1904 });
}

/** Gives the text of a number in a cell of that style. */
export function numberWriter(files: PackageFiles, workbook: string): (value: string, style: string) => string {
  const codes = dateCodes(files);
  const properties = tags(textFile(files, workbook), 'workbookPr').next().value?.attrs ?? '';
  const date1904 = ['1', 'true'].includes(attr(properties, 'date1904'));
  return (value, style) => {
    const number = Number(value);
    if (!value || !Number.isFinite(number)) return value;
    const code = codes.get(style || '0');
    // Sums are stored with digits that no cell shows.
    return code === undefined ? String(r15(number)) : dateText(code, number, date1904);
  };
}
