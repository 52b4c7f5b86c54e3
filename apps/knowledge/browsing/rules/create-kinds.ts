import type { Modality } from '../../../../src/common/knowledge/entry.ts';
import type { IconName } from '../../../../web/widgets/icons/icons.ts';
import type { TextKey } from '../../texts/dictionary.ts';

export interface CreateKind {
  /** The item of the menu. */
  label: TextKey;
  icon: IconName;
  /** What the new document is called until the user names it. */
  title: TextKey;
  modality: Modality;
  /** The type of the empty file that the document gets. */
  blank?: 'docx' | 'xlsx' | 'pptx';
}

/** All that can be made anew, in the order of the menus. */
export const CREATE_KINDS = {
  text: { label: 'newEntry', icon: 'typeMd', title: 'untitledDoc', modality: 'text' },
  folder: { label: 'newFolder', icon: 'typeFolder', title: 'untitledFolder', modality: 'folder' },
  canvas: { label: 'newCanvas', icon: 'typeCanvas', title: 'canvasTitle', modality: 'canvas' },
  docx: { label: 'newWord', icon: 'typeDoc', title: 'untitledWord', modality: 'document', blank: 'docx' },
  xlsx: { label: 'newExcel', icon: 'typeXls', title: 'untitledExcel', modality: 'document', blank: 'xlsx' },
  pptx: { label: 'newPpt', icon: 'typePpt', title: 'untitledPpt', modality: 'document', blank: 'pptx' },
} as const satisfies Record<string, CreateKind>;

export type CreateKindName = keyof typeof CREATE_KINDS;
