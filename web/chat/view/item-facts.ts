// Small decisions about how one item is shown.

import { isRecord, parseJson } from '../../../src/common/json.ts';
import type { PlanView } from '../../../src/common/plan.ts';
import type { BubbleServices } from '../bubbles/services.ts';
import type { AssistantItem, ChatItem, FileItem, ToolItem, UserItem } from '../turn/items.ts';
import { isComposeImage } from '../wire/compose-file.ts';

const META_GAP_MS = 5 * 60_000;

const TOOL_ICONS = new Map(
  Object.entries({
    read_file: 'doc',
    write_file: 'edit',
    edit_file: 'edit',
    list_dir: 'folder',
    grep: 'search',
    exec: 'terminal',
    send_file: 'paperclip',
    fetch: 'globe',
    fetch_links: 'globe',
    web_search: 'search',
    browser: 'globe',
    llm: 'brain',
    memory: 'brain',
    skills: 'sparkles',
    ostrel: 'mivo',
    knowledge: 'book',
    mcp: 'plug',
    session: 'archive',
    live: 'activity',
    tasks: 'clock',
    hooks: 'zap',
  }),
);

export function toolIcon(name: string): string {
  return TOOL_ICONS.get(name) ?? (name.startsWith('mcp__') ? 'plug' : 'gear');
}

/**
 * What a call works on, as far as its title has not said so. A call without a path or an action is previewed by its
 * arguments as JSON, of which this keeps the plain values.
 */
export function toolSubject({ title = '', preview = '' }: Partial<Pick<ToolItem, 'title' | 'preview'>>): string {
  const args = preview.startsWith('{') && parseJson(preview);
  if (!isRecord(args)) return title.includes(preview) ? '' : preview;

  const untold = Object.entries(args)
    .map(([name, value]) => ({ name, values: [value].flat().filter((one) => typeof one !== 'object') }))
    .filter(({ values }) => values.some((one) => typeof one !== 'string' || !title.includes(one)));
  const named = Object.keys(args).length > 1 || typeof untold[0]?.values[0] !== 'string';
  return untold.map(({ name, values }) => (named ? `${name}: ` : '') + values.join(', ')).join(' · ');
}

function isMessage(item: ChatItem | undefined): item is UserItem | AssistantItem {
  return item?.kind === 'user' || item?.kind === 'assistant';
}

/** A message shows its time when it opens the list, a new day, or a pause of five minutes. */
export function showItemMeta(items: readonly ChatItem[], index: number): boolean {
  const item = items[index];
  if (!isMessage(item) || !item.time) return false;
  for (let earlier = index - 1; earlier >= 0; earlier--) {
    const previous = items[earlier];
    if (!isMessage(previous)) continue;
    const [now, before] = [new Date(item.time), new Date(previous.time)];
    return now.toDateString() !== before.toDateString() || Math.abs(+now - +before) >= META_GAP_MS;
  }
  return true;
}

/** The time and the sender of a message. */
export function hintOf(item: UserItem | AssistantItem, channel: string, language: string, t: BubbleServices['t']) {
  const date = new Date(item.time);
  const locale = language === 'zh-CN' ? language : 'en-US';
  const time = Number.isNaN(+date) ? '' : date.toLocaleTimeString(locale, { hour: '2-digit', minute: '2-digit' });
  const sender = channelLabel(item.kind === 'assistant' ? 'ostrel' : item.channel || channel, t);
  return [time, sender].filter(Boolean).join(' · ');
}

function channelLabel(channel: string, t: BubbleServices['t']): string {
  if (channel === 'ostrel') return 'Ostrel';
  if (channel === 'cli') return 'CLI';
  if (channel.startsWith('plugin:')) return channel.slice('plugin:'.length);
  const [family] = channel.split(':');
  return t(family === 'subagent' ? 'chSubagent' : family === 'task' ? 'chTask' : 'chWeb');
}

export function inlineImage({ file, imgErr }: FileItem): boolean {
  return !imgErr && file.size > 0 && isComposeImage(file.name || file.path, file.size);
}

export function planPct(view: Pick<PlanView, 'passed' | 'total'> | null | undefined): number {
  return view?.total ? Math.round((view.passed / view.total) * 100) : 0;
}
