import { positiveOr } from '../../../src/common/numbers.ts';

export interface Modalities {
  input?: readonly string[];
  output?: readonly string[];
}

export interface ModelTip {
  name: string;
  desc: string;
  specs: { id: 'io' | 'ctx'; label: string; value: string }[];
}

type ModalityNames = Readonly<Record<string, string | undefined>>;

const allowsText = (modalities: readonly string[] = []) => modalities.length === 0 || modalities.includes('text');

/** Whether a model can be tested with one sentence of text. */
export function canTextProbe(entry?: Modalities | null): boolean {
  return allowsText(entry?.input) && allowsText(entry?.output);
}

/** A number of tokens as "256K" or "1.5M"; empty when it is not known. */
export function formatContextWindow(n: unknown): string {
  const tokens = positiveOr(n, 0);
  if (!tokens) return '';
  const [tenth, unit] = tokens >= 1_000_000 ? [100_000, 'M'] : [100, 'K'];
  return `${Math.round(tokens / tenth) / 10}${unit}`;
}

/** For example "text+image → text". */
export function formatModalities(
  input: readonly string[] = [],
  output: readonly string[] = [],
  names: ModalityNames = {},
): string {
  const side = (modalities: readonly string[]) =>
    modalities
      .map((modality) => names[modality.toLowerCase()] || names[modality] || modality)
      .filter(Boolean)
      .join('+');
  return [side(input), side(output)].filter(Boolean).join(' → ');
}

/** The content of the card beside a picker's row. */
export function modelTipFields(
  row?: (Modalities & { name?: string; desc?: string; ctx?: string }) | null,
  labels: { io?: string; ctx?: string; modality?: ModalityNames } = {},
): ModelTip {
  const specs: ModelTip['specs'] = [
    { id: 'io', label: labels.io ?? '', value: formatModalities(row?.input, row?.output, labels.modality) },
    { id: 'ctx', label: labels.ctx ?? '', value: row?.ctx ?? '' },
  ];
  return { name: row?.name ?? '', desc: row?.desc ?? '', specs: specs.filter((spec) => spec.value) };
}

/** Where the card's middle goes: level with the middle of its row. */
export function modelTipBox(
  rowRect?: { top: number; height?: number } | null,
  originRect?: { top: number } | null,
): { top: number } {
  if (!rowRect || !originRect) return { top: 0 };
  return { top: Math.round(rowRect.top - originRect.top + (rowRect.height ?? 0) / 2) };
}

/** Raises the card's middle so that its bottom edge does not pass the list's. */
export function clampModelTipTop(midY: number, flyH: number, tipH: number): number {
  return Math.round(flyH > 0 && tipH > 0 ? Math.min(midY, flyH - tipH / 2) : midY);
}
