import { lines } from '../../../agent/prompt/sections.ts';
import { formatSessionDialogue } from '../../../agent/sessions/dialogue.ts';
import { readSessionMessages, readSessionMeta } from '../../../agent/sessions/readers.ts';
import { fail, ok, type ToolResult } from '../../../agent/tools/result.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import type { SessionApi } from '../session-api.ts';
import { currentInfo, listItem, storedInfo } from './info.ts';

const DEFAULT_ROWS = 20;
const MAX_ROWS = 100;

interface SessionArgs {
  title?: string;
  id?: string;
  limit?: number;
  format?: 'text' | 'json';
}

type Action = (api: SessionApi, args: SessionArgs & { id: string }, t: Translate) => ToolResult | Promise<ToolResult>;

const json = (data: object) => ok(JSON.stringify(data, null, 2));

const ACTIONS = {
  get(api, { id, format }, t) {
    const info = id === api.getCurrent().id ? currentInfo(api, t) : storedInfo(api, id, t);
    if (!info) return fail(t('sessionTool.notFound', { id }));
    if (format === 'json') return json(info);
    return ok(
      lines(
        t('sessionTool.infoId', { id }),
        t('sessionTool.infoTitle', { title: info.displayTitle }),
        t('sessionTool.infoChannel', { channel: info.channel || '-' }),
        t('sessionTool.infoModel', { model: info.model || '-' }),
        t('sessionTool.infoMessages', { count: info.messageCount, turns: info.turnCount }),
        info.taskName && t('sessionTool.infoTask', { name: info.taskName }),
        'contextPct' in info && t('sessionTool.infoContext', { pct: info.contextPct }),
        info.hasSummary && t('sessionTool.infoHasSummary'),
      ),
    );
  },

  set_title(api, args, t) {
    const { id, session } = api.getCurrent();
    const title = session.setTitle(args.title ?? '');
    const displayTitle = session.displayTitle('', t('session.defaultTitle'));
    api.onTitleChanged?.({ id, title, displayTitle });
    return ok(
      title
        ? t('sessionTool.titleSet', { title: displayTitle })
        : t('sessionTool.titleCleared', { fallback: displayTitle }),
    );
  },

  list(api, { limit = 0, format }, t) {
    const sessions = api
      .listSummaries(limit > 0 ? Math.min(limit, MAX_ROWS) : DEFAULT_ROWS)
      .filter(({ messageCount }) => messageCount > 0)
      .map((row) => listItem(api, row, t));
    if (sessions.length === 0) return ok(t('sessionTool.listEmpty'));
    if (format === 'json') return json({ sessions });
    const rows = sessions.map(({ displayTitle: title, id, busy, status, channel, messageCount: count }) =>
      t('sessionTool.listRow', { title, id, status: busy ? 'busy' : status, channel: channel || '-', count }),
    );
    return ok(lines(t('sessionTool.listHeader', { count: sessions.length }), ...rows));
  },

  summary(api, { id }, t) {
    const { session } = api.getCurrent();
    const isCurrent = id === session.id;
    const source = isCurrent ? session : readSessionMeta(api.getPaths(), id);
    if (!source) return fail(t('sessionTool.notFound', { id }));
    const dialogue = () =>
      formatSessionDialogue(isCurrent ? session.messages : readSessionMessages(api.getPaths(), id), t);
    return ok(source.summary.trim() || dialogue() || t('sessionTool.summaryNoContent'));
  },

  async compact(api, { id }, t) {
    if (id !== api.getCurrent().id) return fail(t('sessionTool.compactCurrentOnly'));
    const outcome = await api.compactNow();
    if (outcome.status === 'failed') return fail(t('sessionTool.compactFailed', { error: outcome.error }));
    if (outcome.status === 'nothing') return ok(t('sessionTool.compactNothing'));
    api.onCompacted?.({ id });
    return ok(t('sessionTool.compactDone', { pct: api.getCurrent().contextPct }));
  },
} satisfies Record<string, Action>;

export function handleSessionAction(
  api: SessionApi,
  action: keyof typeof ACTIONS,
  args: SessionArgs,
  { t }: { t: Translate },
) {
  return ACTIONS[action](api, { ...args, id: args.id?.trim() || api.getCurrent().id }, t);
}
