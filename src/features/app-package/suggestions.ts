// Alternatives for an id or a name that is taken.
import { SAFE_ID } from '../../common/app-list.ts';
import { randomBytes } from 'node:crypto';
import type { Language } from '../../common/language.ts';

export function suggestId(id: string, existing: readonly string[] = []): string {
  const base = (id || 'app').replace(/-\d+$/, '');
  const counted = Array.from({ length: 8 }, (_, at) => `${base}-${at + 2}`).filter((next) => SAFE_ID.test(next));
  const random = Array.from({ length: 20 }, () => `${base}-${randomBytes(2).toString('hex')}`);
  return [...counted, ...random].find((next) => !existing.includes(next)) ?? `${base}-${Date.now().toString(36)}`;
}

export function suggestName(name: string, lang: Language = 'zh-CN'): string {
  return (name || 'App') + (lang === 'zh-CN' ? '（新）' : ' (new)');
}
