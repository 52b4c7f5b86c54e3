import { sortEfforts } from '../../../src/common/model-catalog.ts';
import { clamp } from '../../../src/common/clamp.ts';

type Reasoning = { supportedEfforts?: readonly string[]; defaultEffort?: string | null } | null;

/** The stops of a model's effort slider, from left to right. */
export function effortOptions(reasoning?: Reasoning): string[] {
  return sortEfforts(reasoning?.supportedEfforts?.filter(Boolean) ?? []);
}

export function hasEffortOptions(reasoning?: Reasoning): boolean {
  return effortOptions(reasoning).length > 1;
}

/** The effort a request would use: the saved one, else the default, as far as the model allows it. */
export function displayedEffort(reasoning?: Reasoning, savedEffort?: string | null): string {
  const allowed = effortOptions(reasoning);
  return [savedEffort, reasoning?.defaultEffort].find((effort) => effort && allowed.includes(effort)) ?? '';
}

export function effortLabel(value?: string | null): string {
  const effort = (value ?? '').trim();
  return effort.charAt(0).toUpperCase() + effort.slice(1);
}

/** The shell dictionary's key for an effort's Chinese caption. */
export function effortZhKey(value?: string | null): string {
  const label = effortLabel(value);
  return label && `thinkingEffortZh${label}`;
}

export function effortCaption(value?: string | null, zh?: string | null): string {
  const label = effortLabel(value);
  const caption = zh?.trim();
  return label && caption ? `（${caption}）${label}` : label;
}

/** The stop nearest to a position along the slider, 0 to 1. */
export function effortIndexFromRatio(ratio: number, count: number): number {
  return count > 1 ? Math.round(clamp(ratio || 0, 0, 1) * (count - 1)) : 0;
}

export function effortThumbPercent(index: number, count: number): number {
  return count > 1 ? (clamp(index || 0, 0, count - 1) / (count - 1)) * 100 : 50;
}
