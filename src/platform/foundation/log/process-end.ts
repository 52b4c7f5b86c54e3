import { errorMessage, errorTrace } from '../../../common/errors.ts';
import { EVENTS } from './events.ts';
import type { Logger } from './logger.ts';

/** Logs how this process ends. Nobody may keep its standard error, and the log is then the only record of a crash. */
export function logEveryEnd(logger: Logger): void {
  for (const kind of ['uncaughtException', 'unhandledRejection']) {
    process.on(kind, (error: unknown) => {
      const stack = (error instanceof Error && error.stack) || '';
      logger.error(EVENTS.error.uncaught, { kind, error: errorMessage(error), stack });
      process.stderr.write(`${errorTrace(error)}\n`);
      process.exit(1);
    });
  }
  process.on('exit', (code) => logger.warn(EVENTS.process.exit, { pid: process.pid, code }));
}
