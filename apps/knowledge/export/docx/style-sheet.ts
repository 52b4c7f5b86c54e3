import { type ChromeRoles, chromeRoles } from './chrome-roles.ts';
import type { FontKey } from './fonts.ts';
import { type ExportPageSpec, exportPageSpec } from './page-spec.ts';
import { type Edge, edge, exact, type Line, noteRoles, paperRoles, type Roles } from './roles.ts';

export interface TableRules {
  borders: Partial<Record<'top' | 'bottom' | 'left' | 'right' | 'insideH' | 'insideV', Edge>>;
  /** Below the last row of the head. */
  headerBottom?: Edge;
  cellMargin: { top: number; bottom: number; left: number; right: number };
  /** Empty paragraphs around the table. */
  gapBefore?: Line;
  gapAfter: Line;
  headerShade: string;
}

export interface ExportStyleSheet {
  page: ExportPageSpec;
  roles: Roles;
  table: TableRules;
  /** For each level of a list. */
  listIndent: number;
  /** Without it, inline code looks like the text around it. */
  inlineCode?: { size: number; shade: string };
  linkColor: string;
  /** Marked text; without it, it is not highlighted. */
  mark?: 'yellow';
  /** Of the page numbers. */
  footer: { font: FontKey; size: number };
  /** What surrounds the text on paper. */
  chrome: ChromeRoles | null;
}

const sides = (value: Edge) => ({
  top: value,
  bottom: value,
  left: value,
  right: value,
  insideH: value,
  insideV: value,
});
const cellMargin = (vertical: number, horizontal: number) => ({
  top: vertical,
  bottom: vertical,
  left: horizontal,
  right: horizontal,
});

/** How a document of this style is set; an unknown style is the default one. */
export function exportStyleSheet(style: unknown): ExportStyleSheet {
  const page = exportPageSpec(style);
  if (page.id === 'note') {
    return {
      page,
      roles: noteRoles(),
      table: {
        borders: sides(edge(6, 'D0D7DE')),
        cellMargin: cellMargin(90, 150),
        gapAfter: exact(240),
        headerShade: 'F6F8FA',
      },
      listIndent: 384,
      inlineCode: { size: 20, shade: 'EFF1F3' },
      linkColor: '0969DA',
      mark: 'yellow',
      footer: { font: 'song', size: 21 },
      chrome: null,
    };
  }
  const roles = paperRoles(page);
  const paper = { page, roles, linkColor: '', chrome: chromeRoles(page, roles) };
  if (page.id === 'journal') {
    const table = {
      borders: { top: edge(10), bottom: edge(10) },
      headerBottom: edge(4),
      cellMargin: cellMargin(60, 120),
      gapBefore: exact(240),
      gapAfter: exact(240),
      headerShade: '',
    };
    return { ...paper, table, listIndent: 480, footer: { font: 'song', size: 21 } };
  }
  const gap = exact(page.line);
  const table = {
    borders: sides(edge(6)),
    cellMargin: cellMargin(40, 160),
    gapBefore: gap,
    gapAfter: gap,
    headerShade: '',
  };
  return { ...paper, table, listIndent: 640, footer: { font: 'fang', size: 21 } };
}
