// The listing of a mounted folder that goes in front of a message, for the model's eyes only.

import type { ComposeFile } from '../../../src/common/compose-refs.ts';
import { t } from '../../core/i18n/translate.ts';
import { mountsApi } from '../../services/mounts/mounts.ts';

const RECOGNISED_LENGTH = 24;

type Attachments = readonly ComposeFile[] | null | undefined;

export function dirDraftForMounted(files: Attachments): string {
  const folders = (files ?? []).filter((file) => file.dir);
  const names = folders.map(({ mount, path }) => mount?.trim() || path.replace(/^mounts\//, '').split('/')[0] || '');
  return [...new Set(names)]
    .filter(mountsApi.has)
    .map((name) => {
      const facts = { name, count: mountsApi.paths(name).length, listing: mountsApi.listing(name) };
      return t('dirDraft', facts) + t('dirDraftLead');
    })
    .join('\n');
}

/** Puts the listing that `draftOf` makes of `files` in front of the text, unless it is there already. */
export function prependMountedDirDraft(
  text: string,
  files: Attachments,
  draftOf: (files: Attachments) => string,
): string {
  const listing = draftOf(files);
  return text.includes(listing.slice(0, RECOGNISED_LENGTH)) ? text : listing + text;
}

export function prependDirDraft(text: string, files: Attachments): string {
  return prependMountedDirDraft(text, files, dirDraftForMounted);
}
