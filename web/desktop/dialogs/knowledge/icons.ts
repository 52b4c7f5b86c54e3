/*
 * Chooses the icon of a knowledge base row, taking the first hint that fits. An icon named by the
 * row itself comes first, then folder, canvas and web address, then the extension of the source,
 * the format and the modality. What matches nothing is shown as Markdown.
 */
import { isWebUrl } from '../../../../src/common/urls.ts';
import type { KbRow } from '../../../core/records/dialog.ts';
import { type IconName, isIconName } from '../../../widgets/icons/icons.ts';

const EXTENSIONS: [icon: IconName, extensions: string][] = [
  ['typePdf', 'pdf'],
  ['typeDoc', 'doc docx rtf'],
  ['typeXls', 'xls xlsx csv'],
  ['typePpt', 'ppt pptx'],
  ['typeHtml', 'html htm'],
  ['typeTxt', 'txt'],
  ['typeMd', 'md markdown'],
  ['typeImg', 'png jpg jpeg gif webp svg bmp'],
  ['typeAudio', 'mp3 wav m4a flac aac ogg'],
  ['typeVideo', 'mp4 webm mov'],
  ['typeZip', 'zip gz tar'],
  ['typeCode', 'js mjs ts py go rs java css json sh'],
];

/**
 * Turned round for the lookup: 'doc docx rtf' becomes three entries with the same icon.
 */
const KB_EXT_ICON = new Map(
  EXTENSIONS.flatMap(([icon, list]) => list.split(' ').map((extension) => [extension, icon] as const)),
);

const MODALITY_ICONS = new Map<string, IconName>([
  ['gongwen', 'typeGongwen'],
  ['image', 'typeImg'],
  ['audio', 'typeAudio'],
  ['video', 'typeVideo'],
  ['url', 'typeLink'],
  ['code', 'typeCode'],
]);

export function kbDestIcon({ mark, folder, modality, source, format }: KbRow): IconName {
  if (isIconName(mark)) return mark;
  if (folder) return 'typeFolder';
  if (modality === 'canvas') return 'typeCanvas';
  if (isWebUrl(source)) return 'typeLink';
  // 'Plan.v2.PDF' gives 'pdf'. A dot in a directory's name does not count, so 'a.b/readme' gives
  // the empty text and the format decides.
  const extension = /\.([^./\\]+)$/.exec(source)?.[1]?.toLowerCase() ?? '';
  return (
    KB_EXT_ICON.get(extension) ?? KB_EXT_ICON.get(format.toLowerCase()) ?? MODALITY_ICONS.get(modality) ?? 'typeMd'
  );
}
