import { asRecord, asTrimmed } from '../../json.ts';
import { filled, oneOf, present } from './fields.ts';
import { GEN_MODES, type GenSpec } from './records.ts';

export const GEN_PROMPT_MAX = 8000;
export const GEN_TEXT_MAX = 4000;
const MODEL_MAX = 200;
const SESSION_ID = /^[^\s/\\]{1,80}$/;

/** The segments of a path written with either slash, without those that are empty or could climb. */
function pathSegments(path: unknown): string[] {
  return asTrimmed(path)
    .split(/[/\\]/)
    .filter((segment) => !['', '.', '..'].includes(segment));
}

const cleanPath = (path: unknown) => filled(pathSegments(path).join('/'));

/** Undefined when `raw` names no known mode. `file` is the card's own, which is the focus when there is one. */
export function normalizeGen(raw: unknown, file?: string): GenSpec | undefined {
  const gen = asRecord(raw);
  const mode = oneOf(GEN_MODES, gen.mode);
  if (!mode) return undefined;
  const sid = asTrimmed(gen.sid);
  return present<GenSpec>({
    v: 1,
    mode,
    prompt: filled(gen.prompt)?.slice(0, GEN_PROMPT_MAX),
    model: mode === 'ask' ? undefined : filled(asTrimmed(gen.model).slice(0, MODEL_MAX)),
    sid: mode === 'ask' && SESSION_ID.test(sid) ? sid : undefined,
    text: filled(gen.text)?.slice(0, GEN_TEXT_MAX),
    root: cleanPath(gen.root),
    focus: cleanPath(file) ?? cleanPath(gen.focus),
    plain: gen.plain === true || undefined,
    job: jobOf(gen.job),
  });
}

function jobOf(raw: unknown): GenSpec['job'] {
  const job = asRecord(raw);
  const action = oneOf(['video', 'music'], job.action);
  const [model, id] = [asTrimmed(job.model), asTrimmed(job.id)];
  return action && model && id ? { action, model, id } : undefined;
}

/** The extension for a copy of a card, which shares its folders but not its running job. */
export function cloneGen(gen: GenSpec | undefined): GenSpec | undefined {
  return normalizeGen({ ...gen, job: undefined });
}

/** The text model of a card: the picked one if the catalogue has it, else the fallback, else the catalogue's first. */
export function textModelChoice(picked: string | undefined, catalog: readonly string[], fallback?: string): string {
  const models = catalog.map(asTrimmed).filter(Boolean);
  return [picked, fallback].map(asTrimmed).find((model) => models.includes(model)) ?? models[0] ?? '';
}

/** Where the files that a card's turn wrote land in the knowledge base: below the folder that they all share. */
export function placeTurnPaths(paths: readonly string[] = []): { src: string; rel: string }[] {
  const outputs = new Map<string, string[]>();
  for (const path of paths) {
    const parts = pathSegments(path);
    if (parts.length > 0) outputs.set((/^\s*[/\\]/.test(path) ? '/' : '') + parts.join('/'), parts);
  }
  const mixed = new Set([...outputs.keys()].map((src) => src.startsWith('/'))).size > 1;
  const folders = [...outputs.values()].map((parts) => parts.slice(0, -1));
  const [first = []] = mixed ? [] : folders;
  const diverging = first.findIndex((segment, depth) => folders.some((folder) => folder[depth] !== segment));
  const shared = diverging < 0 ? first.length : diverging;
  return [...outputs].map(([src, parts]) => ({ src, rel: parts.slice(shared).join('/') }));
}
