import { EFFORT_ORDER, type ReasoningCapability, sortEfforts } from '../../common/model-catalog.ts';
import { asRecord, asText, asTexts, isRecord } from '../../common/json.ts';

/** What a single request may ask for. */
export const REQUEST_EFFORTS = ['auto', 'off', 'low', 'medium', 'high'] as const;

/** A level to send; `false` to send nothing at all; null when the catalogue has no levels and `agent.thinking` decides. */
export type EffortChoice = string | false | null;

export type ReasoningMap = Readonly<Record<string, ReasoningCapability>>;

interface EffortSettings {
  /** The user's saved choice for each model. */
  thinkingEffort?: Readonly<Record<string, string>>;
  reasoningMap?: ReasoningMap;
}

export type EffortValidation =
  | { ok: true }
  | { ok: false; error: 'unsupported' }
  | { ok: false; error: 'invalid'; allowed: string[] };

const UNRANKED = 999;

function rank(effort: string): number {
  const position = EFFORT_ORDER.indexOf(effort);
  return position < 0 ? UNRANKED : position;
}

/** Reads a listing's `reasoning` member (snake case) or a stored capability (camel case). */
export function toReasoning(raw: unknown): ReasoningCapability | null {
  if (!isRecord(raw)) return null;
  const supportedEfforts = sortEfforts(asTexts(raw.supported_efforts ?? raw.supportedEfforts));
  const noneOnly = supportedEfforts.length === 1 && supportedEfforts[0] === 'none';
  if (noneOnly) supportedEfforts.push('auto');
  if (noneOnly || raw.toggle_only === true || raw.toggleOnly === true) {
    const offByDefault = (raw.default_enabled ?? raw.defaultEnabled) === false;
    return { supportedEfforts, defaultEffort: offByDefault ? 'none' : 'auto', toggleOnly: true };
  }
  return { supportedEfforts, defaultEffort: asText(raw.default_effort ?? raw.defaultEffort) };
}

export function allowedEfforts(reasoning: ReasoningCapability | null | undefined): string[] {
  return asTexts(reasoning?.supportedEfforts);
}

/** The effort that the configuration asks for: the saved choice, else the model's default. */
export function resolveEffort(model: string, { thinkingEffort, reasoningMap }: EffortSettings = {}): EffortChoice {
  const name = model.trim();
  const capability = reasoningMap?.[name];
  if (!capability) return null;
  const allowed = allowedEfforts(capability);
  const effort = [asText(thinkingEffort?.[name]), capability.defaultEffort].find((each) => allowed.includes(each));
  if (!effort) return null;
  return effort === 'auto' && capability.toggleOnly ? false : effort;
}

/** The model's nearest level to what one request asks for. */
export function pickEffort(model: string, want: string | undefined, settings: EffortSettings = {}): EffortChoice {
  const wanted = REQUEST_EFFORTS.find((effort) => effort === want) ?? 'auto';
  if (wanted === 'auto') return resolveEffort(model, settings);

  const capability = settings.reasoningMap?.[model.trim()];
  const candidates = sortEfforts(allowedEfforts(capability)).filter((effort) => effort !== 'auto');
  if (wanted === 'off') return candidates[0] ?? false;
  if (candidates.length === 0) return null;

  const distance = (effort: string) => Math.abs(rank(effort) - rank(wanted));
  const [nearest] = candidates.filter((effort) => effort !== 'none').toSorted((a, b) => distance(a) - distance(b));
  return nearest ?? (capability?.toggleOnly ? false : null);
}

export function validateModelEffort(model: string, effort: string, reasoningMap: ReasoningMap): EffortValidation {
  const allowed = allowedEfforts(reasoningMap[model.trim()]);
  if (allowed.length === 0) return { ok: false, error: 'unsupported' };
  return allowed.includes(effort) ? { ok: true } : { ok: false, error: 'invalid', allowed };
}

/** A copy of `agent.thinkingEffort` with the choice for one model set. */
export function mergeThinkingEffort(current: unknown, model: string, effort: string): Record<string, unknown> {
  const name = model.trim();
  return { ...asRecord(current), ...(name && effort && { [name]: effort }) };
}
