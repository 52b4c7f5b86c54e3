/*
 * Builds the text of a table's part, and the filter and sort markup that goes into it. For a table
 * that nobody edited the old text is returned; otherwise the root gets new attributes, and the
 * filter, sort, column and style elements are merged in. Filters and sorts by colour name an
 * overlay by its number, so building them adds to the StyleWriter, whose own text has to be
 * written afterwards.
 */
import { merge } from '../../suite/package/merge.ts';
import { NS } from '../../suite/package/namespaces.ts';
import { XML_DECLARATION } from '../../suite/package/relationships.ts';
import { originOf, xmlOf } from '../../suite/source/origins.ts';
import { rangeName } from '../model/ranges.ts';
import {
  type AutoFilter,
  type ColumnFilter,
  DATE_PARTS,
  type DateGroup,
  type Table,
  type TableColumn,
} from '../model/tables.ts';
import { withAttributes } from './sheet-data.ts';
import type { StyleWriter } from './styles.ts';
import { escaped, tag } from './text.ts';
import type { Color } from '../model/style.ts';

/**
 * The part at position i takes the name at position i of DATE_PARTS, so the parts must come in
 * that order. Names past the end of a shorter list are left out.
 */
const dateXml = ({ grouping, parts }: DateGroup): string =>
  tag('dateGroupItem', {
    ...Object.fromEntries(parts.map((part, i) => [DATE_PARTS[i], part])),
    dateTimeGrouping: grouping,
  });

/**
 * Defaults are passed as null and so left out: "equal" for an operator, the top end for a ranking,
 * the cell's colour for a colour filter. Their opposites need a written 0, because tag drops
 * false.
 */
function columnXml(filter: ColumnFilter, styles: StyleWriter): string {
  switch (filter.type) {
    case 'values':
      return tag(
        'filters',
        { blank: filter.blanks },
        ...filter.values.map((val) => tag('filter', { val })),
        ...filter.dates.map(dateXml),
      );
    case 'custom':
      return tag(
        'customFilters',
        { and: filter.all },
        ...filter.conditions.map(({ operator, value }) =>
          tag('customFilter', { operator: operator === 'equal' ? null : operator, val: value }),
        ),
      );
    case 'top':
      return tag('top10', { top: filter.bottom ? 0 : null, percent: filter.percent, val: filter.rank });
    case 'dynamic':
      return tag('dynamicFilter', { type: filter.name, val: filter.from, maxVal: filter.to });
    case 'color':
      return tag('colorFilter', {
        dxfId: filter.text ? styles.overlay({ font: { color: filter.color } }) : colorId(filter.color, styles),
        cellColor: filter.text ? 0 : null,
      });
    case 'icon':
      return tag('iconFilter', { iconSet: filter.set, iconId: filter.icon });
  }
}

const colorId = (color: Color, styles: StyleWriter): number =>
  styles.overlay({ fill: { pattern: 'solid', fg: color } });

/**
 * Columns go out by ascending colId, whatever order they were set in: 3 and then 0 gives 0, 3. The
 * sort works on a copy, so the filter's own columns keep their order.
 */
export function filterXml(filter: AutoFilter, styles: StyleWriter): string {
  return xmlOf(filter, ({ range, columns }) =>
    tag(
      'autoFilter',
      { ref: rangeName(range) },
      ...[...columns]
        .sort(([a], [b]) => a - b)
        .map(([colId, column]) => tag('filterColumn', { colId }, columnXml(column, styles))),
    ),
  );
}

export function sortXml({ sorted }: AutoFilter, styles: StyleWriter): string {
  if (!sorted) return '';
  const keys = sorted.keys.map(({ range, descending, by, color, list }) =>
    tag('sortCondition', {
      descending,
      sortBy: by && by !== 'value' ? { fill: 'cellColor', font: 'fontColor', icon: 'icon' }[by] : null,
      ref: rangeName(range),
      customList: list,
      dxfId: color && colorId(color, styles),
    }),
  );
  return tag('sortState', { caseSensitive: sorted.matchCase, ref: rangeName(sorted.range) }, ...keys);
}

/**
 * Formulas are escaped here because tag escapes attributes but not content. An empty formula still
 * gives an element, an undefined one gives none.
 */
const columnTag = (column: TableColumn): string =>
  xmlOf(column, ({ id, name, formula, total }) =>
    tag(
      'tableColumn',
      { id, name, totalsRowFunction: total?.fn, totalsRowLabel: total?.label },
      formula === undefined ? '' : tag('calculatedColumnFormula', {}, escaped(formula)),
      total?.formula === undefined ? '' : tag('totalsRowFormula', {}, escaped(total.formula)),
    ),
  );

/** The text of a table's part. What the old one says beside what the app knows stays. */
export function tableXml(table: Table, old: string | null, styles: StyleWriter): string {
  if (old !== null && originOf(table)) return old;
  const { id, name, range, headerRow, totalsRow, columns, filter, style } = table;
  // A header row is the default and stays unwritten, while its absence needs a 0.
  const attributes = {
    id,
    name,
    displayName: name,
    ref: rangeName(range),
    headerRowCount: headerRow ? null : 0,
    totalsRowCount: totalsRow ? 1 : null,
    totalsRowShown: totalsRow ? null : 0,
  };
  const start = old ?? `${XML_DECLARATION}<table xmlns="${NS.s}"/>`;
  // Finds the root with or without a prefix. The character after "table" keeps names such as
  // "tableColumns" from matching. What stands before the root is put back unchanged.
  const root = start.search(/<(?:[\w.-]+:)?table[\s>/]/);
  const named = start.slice(0, root) + withAttributes(start.slice(root), attributes);
  // The flags are numbers because tag would leave out a false one.
  const info = tag('tableStyleInfo', {
    name: style.name,
    showFirstColumn: style.firstColumn ? 1 : 0,
    showLastColumn: style.lastColumn ? 1 : 0,
    showRowStripes: style.rowStripes ? 1 : 0,
    showColumnStripes: style.columnStripes ? 1 : 0,
  });
  return merge(
    named,
    {
      [`{${NS.s}}autoFilter`]: filter ? filterXml(filter, styles) : [],
      [`{${NS.s}}sortState`]: filter?.sorted ? sortXml(filter, styles) : [],
      [`{${NS.s}}tableColumns`]: tag('tableColumns', { count: columns.length }, ...columns.map(columnTag)),
      [`{${NS.s}}tableStyleInfo`]: info,
    },
    's:CT_Table',
  );
}
