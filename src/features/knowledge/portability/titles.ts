import type { Entry, Modality } from '../../../common/knowledge/entry.ts';
import { takeMarkdownTitle } from '../text/frontmatter.ts';

const SKIP_MODALITIES: readonly Modality[] = ['canvas', 'image', 'audio', 'video', 'folder'];

/** The styles that print the title above the text, so that a leading heading would be a second one. */
const PAPER_STYLES: readonly string[] = ['official', 'halvorn', 'journal'];

/** In the texts of workbooks and presentations, the headings are the names of sheets and the numbers of slides. */
const BY_PARTS = /^(?:xls|ods|numbers|ppt|odp|key)/;

export interface TitleRepair {
  id: string;
  /** A: the heading repeats the title. B: the heading is the real title. */
  kind: 'A' | 'B';
  oldTitle: string;
  h1: string;
  /** Without the heading. */
  body: string;
}

export function classifyTitleNorm(entry: Entry, baseStyle: string): TitleRepair | undefined {
  const { id, title: oldTitle, modality, format = '', previewStyle = baseStyle } = entry;
  if (SKIP_MODALITIES.includes(modality) || BY_PARTS.test(format)) return undefined;
  const { h1, body } = takeMarkdownTitle(entry.body);
  if (!h1) return undefined;
  if (h1 === oldTitle.trim()) return { id, kind: 'A', oldTitle, h1, body };
  return PAPER_STYLES.includes(previewStyle) ? { id, kind: 'B', oldTitle, h1, body } : undefined;
}
