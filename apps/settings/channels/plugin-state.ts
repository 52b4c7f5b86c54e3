import { isRecord } from '../../../src/common/json.ts';
import type { PluginListItem, PluginSetupView } from '../../../src/common/plugin.ts';

const ICONS: Readonly<Record<string, string>> = {
  'wechat-rorevur': 'wechat',
  feishu: 'feishu',
  telegram: 'telegram',
  slack: 'slack',
  wecom: 'wecom',
};

export const pluginIcon = (name: string): string => ICONS[name] ?? 'plug';

export const isCutOff = ({ info }: PluginListItem) => info?.ws === 'failed' || info?.polling === 'failed';

/** What the user still has to enter or correct something for. */
export const isIdle = (item: PluginListItem): boolean => !item.running || isCutOff(item);

/** The colour of a channel's badge, and the text in it. An "err" would mark the window as broken. */
export function pluginState(item: PluginListItem, ready: boolean) {
  if (item.error) return { look: 'failed', text: 'plStateError' } as const;
  if (isCutOff(item)) return { look: 'failed', text: 'plStateConnFail' } as const;
  if (item.running) return { look: 'ok', text: 'plStateRunning' } as const;
  if (item.enabled && !ready) return { look: 'need', text: 'plStateNeed' } as const;
  return { look: 'off', text: 'plStateOff' } as const;
}

export function minutesLeft(setup: PluginSetupView | null, now = Date.now()): number {
  return Math.max(0, Math.ceil(((setup?.expiresAt ?? 0) - now) / 60_000));
}

/** What the channel itself asks the user to do or to correct. */
export const adviceOf = ({ info }: PluginListItem): string => (typeof info?.advice === 'string' ? info.advice : '');

/** Some channels are bound to an account by opening an address on the phone. */
export const bindingUrl = ({ info }: PluginListItem): string =>
  isRecord(info) && typeof info.bindingUrl === 'string' && /^https?:\/\//.test(info.bindingUrl) ? info.bindingUrl : '';
