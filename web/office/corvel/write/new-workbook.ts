import { themeXml } from '../../suite/drawing/new-theme.ts';
import { NS } from '../../suite/package/namespaces.ts';
import { XML_DECLARATION } from '../../suite/package/relationships.ts';
import { buildPackage, type SourcePackage } from '../../suite/package/source-package.ts';
import { encode } from '../../suite/package/zip.ts';
import { escaped, tag } from './text.ts';

const TYPES = 'application/vnd.openxmlformats-officedocument';
const MAIN = `xmlns="${NS.s}" xmlns:r="${NS.rel}"`;

/** The text of a sheet without anything on it. */
export const NEW_SHEET = `${XML_DECLARATION}<worksheet ${MAIN}><sheetViews><sheetView workbookViewId="0"/></sheetViews><sheetFormatPr defaultRowHeight="15"/><sheetData/><pageMargins left="0.7" right="0.7" top="0.75" bottom="0.75" header="0.3" footer="0.3"/></worksheet>`;

const FONT = '<sz val="11"/><color theme="1"/><name val="Calibri"/><family val="2"/><scheme val="minor"/>';

const stylesWith = (font: string): string =>
  `${XML_DECLARATION}<styleSheet xmlns="${NS.s}"><fonts count="1"><font>${font}</font></fonts><fills count="2"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill></fills><borders count="1"><border><left/><right/><top/><bottom/><diagonal/></border></borders><cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs><cellXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/></cellXfs><cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles><dxfs count="0"/></styleSheet>`;

const relationships = (entries: readonly (readonly [type: string, target: string])[]): string =>
  `${XML_DECLARATION}<Relationships xmlns="${NS.pkg}">${entries
    .map(([type, target], i) => `<Relationship Id="rId${i + 1}" Type="${NS.rel}/${type}" Target="${target}"/>`)
    .join('')}</Relationships>`;

/**
 * A workbook that nobody has written in, as a package, so that there is one way to save. `font` is that of its plain cells.
 */
export function newPackage(
  sheets: readonly string[] = ['Sheet1'],
  font?: { readonly name?: string; readonly sz?: number },
): SourcePackage {
  const parts = sheets.map((_, i) => `xl/worksheets/sheet${i + 1}.xml`);
  const overrides = [
    ['xl/workbook.xml', `${TYPES}.spreadsheetml.sheet.main+xml`],
    ['xl/styles.xml', `${TYPES}.spreadsheetml.styles+xml`],
    ['xl/theme/theme1.xml', `${TYPES}.theme+xml`],
    ...parts.map((part) => [part, `${TYPES}.spreadsheetml.worksheet+xml`]),
  ].map(([part, type]) => `<Override PartName="/${part}" ContentType="${type}"/>`);
  const list = sheets.map((name, i) => `<sheet name="${escaped(name)}" sheetId="${i + 1}" r:id="rId${i + 3}"/>`);
  const files: Record<string, string> = {
    '[Content_Types].xml': `${XML_DECLARATION}<Types xmlns="${NS.ct}"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="xml" ContentType="application/xml"/>${overrides.join('')}</Types>`,
    '_rels/.rels': relationships([['officeDocument', 'xl/workbook.xml']]),
    'xl/workbook.xml': `${XML_DECLARATION}<workbook ${MAIN}><bookViews><workbookView/></bookViews><sheets>${list.join('')}</sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': relationships([
      ['styles', 'styles.xml'],
      ['theme', 'theme/theme1.xml'],
      ...sheets.map((_, i) => ['worksheet', `worksheets/sheet${i + 1}.xml`] as const),
    ]),
    'xl/styles.xml': stylesWith(
      font?.name ? tag('sz', { val: font.sz ?? 10 }) + tag('name', { val: font.name }) : FONT,
    ),
    'xl/theme/theme1.xml': themeXml({ dk1: '000000' }),
    ...Object.fromEntries(parts.map((part) => [part, NEW_SHEET])),
  };
  return buildPackage(new Map(Object.entries(files).map(([name, text]) => [name, encode(text)])));
}
