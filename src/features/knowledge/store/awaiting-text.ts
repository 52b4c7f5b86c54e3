/*
 * Finds live entries whose body is still blank or a placeholder, by putting shared SQL fragments
 * together. Each `LIST` in a fragment takes one JSON parameter, so parameters must be passed in
 * the order in which the fragments stand. Sheets and PDFs are found by their attachments, old
 * pictures by the notice in their body.
 */
import { QUEUED_BODY_TEXTS } from '../../../common/knowledge/queued-text.ts';
import { confinedTo, type Connection, jsonList, LIST } from '../sqlite/connection.ts';
import type { EntryScope } from './statistics.ts';

/** What an earlier release wrote as the body of a picture that no model could describe. */
const LEGACY_IMAGE_NOTICES = [
  '无法识图',
  '无法识图：此类抽取需要可用的 LLM',
  '无法识图\n\n此类抽取需要可用的 LLM',
  '此类抽取需要可用的 LLM',
  '视觉模型未返回描述',
  'No LLM available',
  'No LLM available for this extraction',
  'Vision model returned no description',
];

const SHEET_EXTS = ['xlsx', 'xlsm', 'pptx', 'pptm'];
const NO_TEXT_YET = jsonList(['', ...QUEUED_BODY_TEXTS]);

/**
 * Ends inside the WHERE clause, so that queries go on with AND. The left join keeps entries that
 * have no body row.
 */
const LIVE = 'entries LEFT JOIN entry_bodies USING (id) WHERE trashed_at IS NULL';
/**
 * As a subquery and not a join, it yields an entry once even when two of its files match.
 */
const WITH_FILE = `id IN (SELECT entry_id FROM attachments WHERE lower(ext) IN ${LIST})`;
const BODY_AMONG = `trim(coalesce(body, '')) IN ${LIST}`;

/** Finds the entries whose file has not been turned into text. No body leaves the database for it. */
export function createAwaitingText(db: Connection) {
  const waitingWith = (exts: string[]) =>
    db.column(`SELECT id FROM ${LIVE} AND ${WITH_FILE} AND ${BODY_AMONG} ORDER BY id`, jsonList(exts), NO_TEXT_YET);

  return {
    countUnindexed({ entryIds }: EntryScope = {}): number {
      // An empty `entryIds` confines the count to nothing and gives 0; only a missing one means
      // the whole base.
      const [inScope, params] = confinedTo('id', entryIds);
      return db.count(
        `${LIVE} AND ${inScope} AND ${WITH_FILE}
         AND (${BODY_AMONG} OR body LIKE '原件已作为附件 %' OR body LIKE 'Original file stored as attachment %')`,
        [...params, jsonList(['pdf', 'docx', ...SHEET_EXTS]), NO_TEXT_YET],
      );
    },
    listUnindexedSheetIds: () => waitingWith(SHEET_EXTS),
    listUnindexedPdfIds: () => waitingWith(['pdf']),
    listLegacyStoreOnlyImageIds: () =>
      db.column(
        `SELECT id FROM ${LIVE} AND modality = 'image' AND extractor = 'store-only' AND ${BODY_AMONG} ORDER BY id`,
        jsonList(LEGACY_IMAGE_NOTICES),
      ),
  };
}
