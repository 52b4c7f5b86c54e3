import { join } from 'node:path';
import { NOTICE_IDS, type NoticeId } from '../../../common/notices.ts';
import { probe } from '../../../platform/foundation/file-probe.ts';
import { PACKAGE_ROOT } from '../../../platform/foundation/install-tree.ts';
import { notFound, type Exchange } from './answers.ts';
import { HTML_TYPE } from './content-types.ts';
import { sendWhole } from './send-file.ts';

/** Candidates are relative to the package root. The folder beside it exists only in the desktop package. */
const NOTICE_DOCS: Record<NoticeId, { type: string; candidates: string[] }> = {
  'third-party': {
    type: 'text/markdown; charset=utf-8',
    candidates: ['THIRD-PARTY-NOTICES.md', 'desktop/THIRD-PARTY-NOTICES.md'],
  },
  electron: { type: 'text/plain; charset=utf-8', candidates: ['../third-party/LICENSE.electron.txt'] },
  chromium: { type: HTML_TYPE, candidates: ['../third-party/LICENSES.chromium.html'] },
};

/** The browser engine's credits have inline styles and scripts; nothing may load from outside. */
const NOTICE_CSP = "default-src 'none'; style-src 'unsafe-inline'; script-src 'unsafe-inline'";

export type Notices = ReadonlyMap<string, { file: string; type: string }>;

/** The open-source notices that this installation has, by id. */
export function resolveNotices({ root = PACKAGE_ROOT } = {}): Notices {
  return new Map(
    NOTICE_IDS.flatMap((id) => {
      const { type, candidates } = NOTICE_DOCS[id];
      const file = candidates.map((candidate) => join(root, candidate)).find((path) => probe(path)?.isFile());
      return file ? [[id, { file, type }] as const] : [];
    }),
  );
}

export function serveNotice(exchange: Exchange, notices: Notices, id: string): void {
  const notice = notices.get(id);
  const stat = notice && probe(notice.file);
  if (!stat) throw notFound();
  const headers = { 'Content-Type': notice.type, 'Cache-Control': 'no-cache', 'Content-Security-Policy': NOTICE_CSP };
  sendWhole(exchange, { abs: notice.file, stat }, headers);
}
