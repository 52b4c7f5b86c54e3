/*
 * Supplies the English wording for knowledge entries: a default title, the text for queued
 * ingestion, and the refusals for bad ids, parents, tags and attachments. Words in braces are
 * slots for values, so a rewording has to keep their names. The queued text comes from a shared
 * module, so a change there also changes what this table gives out.
 */
import { QUEUED_BODY_EN } from '../../../../common/knowledge/queued-text.ts';

/**
 * Titles need not be unique, so a path such as Projects/Alpha can match several entries; the
 * ambiguous-parent text therefore lists ids, which settle the choice. The id rule is spelled out
 * in words: by it an empty id and one of 65 characters are both refused, so the sentence has to
 * move together with the check it describes. `as const` keeps the keys readonly and the strings
 * written here as literal types.
 */
export default {
  'knowledge.untitled': 'Untitled',
  'knowledge.ingestQueued': QUEUED_BODY_EN,
  'knowledge.badId': '"{id}" is not a valid entry id. An id has 1 to 64 letters, digits, "_" or "-".',
  'knowledge.entryNotFound': 'Entry not found: {id}',
  'knowledge.revisionNotFound': "Revision not found: {ts}. The entry's history lists the ones that are kept.",
  'knowledge.trashNotFound': 'Not in the trash: {key}',
  'knowledge.parentNotFound':
    'Parent not found: {parent}. Give an entry id, or a path of titles such as Projects/Alpha.',
  'knowledge.parentAmbiguous': 'Several entries have the path "{parent}". Give one of their ids instead: {ids}',
  'knowledge.parentIntoSelf': 'An entry cannot be moved into itself or into one of its descendants.',
  'knowledge.reorderAnchorMissing': 'The entry cannot be placed next to {key}, which is not under the same parent.',
  'knowledge.badTag':
    'The tag "{tag}" cannot be used. A tag needs a name without commas or square brackets, and cannot be moved onto or under itself.',
  'knowledge.tagInUse':
    'The tag "{tag}" is still in use (entries: {count}). Remove it with strip to take it off them too.',
  'knowledge.badAssetName': 'An attachment needs a file name.',
} as const;
