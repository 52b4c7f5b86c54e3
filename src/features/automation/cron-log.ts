import { preview } from '../../common/shorten.ts';
import { EVENTS } from '../../platform/foundation/log/events.ts';
import type { Logger } from '../../platform/foundation/log/logger.ts';

type CronLogger = Pick<Logger, 'info'> | null | undefined;
type Detail = Record<string, unknown>;

const SUMMARY_PREVIEW_CHARS = 220;

export function logCronTaskMutate(logger: CronLogger, detail: Detail): void {
  logger?.info(EVENTS.cron.taskMutate, detail);
}

export function logCronTaskStart(logger: CronLogger, detail: Detail): void {
  logger?.info(EVENTS.cron.taskStart, detail);
}

/** Logs only the beginning of the run's summary. */
export function logCronTaskEnd(
  logger: CronLogger,
  { summary, summaryPreview, ...detail }: Detail & { summary?: string; summaryPreview?: string },
): void {
  summaryPreview ??= preview(summary, SUMMARY_PREVIEW_CHARS);
  logger?.info(EVENTS.cron.taskEnd, { ...detail, summaryPreview });
}
