/*
 * Merges the few settings that the app can change into the text of the settings part, leaving the
 * rest of it alone. A setting equal to its original is skipped, and a flag that was turned off
 * gives an empty list, so that its element goes.
 */
import { equal } from '../../suite/core/data.ts';
import { tag } from '../../suite/drawing/write/markup.ts';
import { merge } from '../../suite/package/merge.ts';
import { NS } from '../../suite/package/namespaces.ts';
import { originalOf } from '../../suite/source/origins.ts';
import type { Settings } from '../model/document.ts';
import { twips } from './properties.ts';

const FLAGS = {
  evenAndOdd: 'evenAndOddHeaders',
  mirrorMargins: 'mirrorMargins',
  gutterAtTop: 'gutterAtTop',
  trackChanges: 'trackRevisions',
} as const;

/** The part of the settings, of which the app changes a few. */
export function settingsXml(text: string, settings: Settings): string {
  const before = originalOf(settings);
  const owned: Record<string, string | string[]> = {};
  for (const [key, name] of Object.entries(FLAGS) as [keyof typeof FLAGS, string][]) {
    if (equal(before?.[key], settings[key])) continue;
    owned[`{${NS.w}}${name}`] = settings[key] ? `<w:${name}/>` : [];
  }
  if (before?.defaultTab !== settings.defaultTab) {
    owned[`{${NS.w}}defaultTabStop`] = tag('w:defaultTabStop', { 'w:val': twips(settings.defaultTab) });
  }
  // A new part comes with empty text, which lacks the word, so the merge starts from a bare root.
  return merge(text.includes('settings') ? text : `<w:settings xmlns:w="${NS.w}"/>`, owned, 'w:CT_Settings');
}
