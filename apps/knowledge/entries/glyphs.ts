/*
 * Finds icons by the first check that hits. A file name leads through its extension to a line icon
 * and a tint, by a map that is filled once when the module loads. An entry is tested as folder,
 * board, web page, file, format and note, then by its modality, and the line icon found on the way
 * is exchanged for its coloured counterpart.
 */
import type { Modality } from '../../../src/common/knowledge/entry.ts';
import { isWebUrl } from '../../../src/common/urls.ts';
import type { Glyph } from '../../../web/widgets/icons/app-glyphs.ts';
import type { IconName } from '../../../web/widgets/icons/icons.ts';
import type { AnyEntry } from './any-entry.ts';
import { isBoard, isFolder, isMdNote } from './kinds.ts';
import { baseName, extensionOf, firstAssetName } from './origin.ts';

export const MOD_ICONS: Readonly<Record<Modality, IconName>> = {
  text: 'fileText',
  code: 'fileCode',
  image: 'fileImage',
  audio: 'fileAudio',
  video: 'fileVideo',
  document: 'doc',
  url: 'link',
  canvas: 'layers',
  gongwen: 'pen',
  folder: 'folder',
};

/**
 * Extensions stand in lower case, without dots and one blank apart, because they are split at the
 * blank and compared with what `extensionOf` gives. If two rows named the same extension, the
 * later one would win.
 */
const FILE_TYPES: readonly (readonly [extensions: string, icon: IconName, tint: string])[] = [
  ['png jpg jpeg gif webp avif bmp svg ico', 'fileImage', '#5fc4d8'],
  ['mp3 wav ogg m4a aac flac opus', 'fileAudio', '#d885c8'],
  ['mp4 webm mov', 'fileVideo', '#b08fe8'],
  ['zip gz tar', 'fileZip', '#98a2b3'],
  ['pdf', 'filePdf', '#e87f8a'],
  ['md markdown', 'fileMd', '#6fa5e8'],
  ['htm html', 'fileHtml', '#e8875f'],
  ['pptx pptm ppsx ppsm potx potm ppt', 'filePpt', '#e8875f'],
  ['docx docm dotx dotm rtf doc', 'fileDoc', '#6fa5e8'],
  ['xlsx xlsm xltx xltm xls csv', 'fileXls', '#7ec95e'],
  ['js mjs ts py go rs java c h sh css json', 'fileCode', '#7ec95e'],
  ['canvas', 'layers', '#6fa5e8'],
];

const GLYPH_OF_EXTENSION = new Map<string, Glyph>(
  FILE_TYPES.flatMap(([extensions, icon, tint]) => extensions.split(' ').map((ext) => [ext, { icon, tint }] as const)),
);

/** The coloured icon of a file type, by its line icon. */
const TYPE_ICON: Partial<Record<IconName, IconName>> = {
  filePdf: 'typePdf',
  fileMd: 'typeMd',
  fileHtml: 'typeHtml',
  filePpt: 'typePpt',
  fileDoc: 'typeDoc',
  fileXls: 'typeXls',
  fileCode: 'typeCode',
  fileImage: 'typeImg',
  fileZip: 'typeZip',
  fileAudio: 'typeAudio',
  fileVideo: 'typeVideo',
  layers: 'typeCanvas',
  link: 'typeLink',
  doc: 'typeDoc',
  pen: 'typeGongwen',
  folder: 'typeFolder',
};

const FORMATS = ['pdf', 'docx', 'doc', 'xlsx', 'xlsm', 'xls', 'csv', 'pptx', 'pptm', 'ppt', 'html', 'htm'];

/** The icon of a file by its name. `link` is for an address. */
export function fileGlyph(name: string, { link = false } = {}): Glyph {
  if (link) return { icon: 'link', tint: '#7eb8f0' };
  return GLYPH_OF_EXTENSION.get(extensionOf(name)) ?? { icon: 'fileText', tint: '' };
}

/**
 * `fileText` has no coloured counterpart, so plain text and unknown types end as `typeTxt`.
 */
const typeIcon = (icon: string) => TYPE_ICON[icon as IconName] ?? 'typeTxt';

/** The icon of an entry, which has its own colours. */
export function entryIcon(entry: AnyEntry | null | undefined): IconName {
  if (!entry) return 'typeTxt';
  if (isFolder(entry)) return 'typeFolder';
  if (isBoard(entry)) return 'typeCanvas';
  const { source = '', modality = 'text' } = entry;
  if (isWebUrl(source)) return 'typeLink';

  // A source that ends in ".canvas" doesn't count as a file name here, so the first asset, the
  // format or the modality decides.
  const file = /\.canvas$/i.test(source) ? '' : baseName(source);
  const named = file || firstAssetName(entry);
  if (named) return typeIcon(fileGlyph(named).icon);
  const format = entry.format?.toLowerCase() ?? '';
  // The dot makes a name of the format: "PDF" becomes ".pdf", whose extension gives `filePdf` and
  // then `typePdf`.
  if (FORMATS.includes(format)) return typeIcon(fileGlyph(`.${format}`).icon);
  if (isMdNote(entry)) return 'typeMd';
  // The modality of an `AnyEntry` may be any string, hence the fallback.
  return typeIcon(MOD_ICONS[modality as Modality] ?? 'fileText');
}
