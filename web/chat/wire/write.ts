import { collectComposeRefs, type ComposeInput } from '../../../src/common/compose-refs.ts';
import { t } from '../../core/i18n/translate.ts';
import { mentionsToLead } from './mention-notes.ts';

export interface WireInput extends ComposeInput {
  /** The attachments came as a batch, and get the lead of one even when a single file is left. */
  multiLead?: boolean;
}

/** A user's message as the model reads it: a note for each thing referred to, perhaps a lead, then the user's words. */
export function composeWireText(input: WireInput = {}): string {
  const { text, files, apps, mentions } = collectComposeRefs(input);
  const handed = files.filter((file) => file.kind === 'ask');
  const folders = files.filter((file) => file.kind !== 'ask' && file.dir);
  const uploads = files.filter((file) => file.kind !== 'ask' && !file.dir);

  const alone = files.length + apps.length + mentions.length === 1;
  if (handed[0] && alone) return t('askOstrelDraft', { path: handed[0].path }) + text;

  const lead = () => {
    if (uploads.length > 1 || input.multiLead) return t('filesDraftLead');
    if (text || uploads.length > 0) return '';
    if (apps.length > 0) return mentions.length > 0 ? '' : t('appDraftLead');
    return mentions.length > 0 ? t('mentionDraftLead') : '';
  };
  const lines = [
    ...uploads.map(({ path, isImage }) => t(isImage ? 'uploadedImageNote' : 'uploadedNote', { path })),
    ...folders.map(({ path }) => t('mountedDirNote', { path })),
    ...apps.map(({ title, key, dir }) => t('citedAppNote', { title: title || key, key, dir: dir || '-' })),
    ...new Set([...handed.map(({ path }) => t('citedFileNote', { path })), ...mentionsToLead(mentions)]),
    lead(),
    text,
  ];
  return lines.filter(Boolean).join('\n');
}
