import { hasErrorCode } from '../../../common/errors.ts';

/** Whether a process with this id exists, whoever owns it. In doubt it does. */
export function isProcessAlive(pid: number): boolean {
  try {
    process.kill(pid, 0);
    return true;
  } catch (error) {
    return !hasErrorCode(error, 'ESRCH');
  }
}

/** The probe for an id read from a file: anything that is not a process id counts as dead. */
export function pidAlive(pid: unknown): boolean {
  const id = Number(pid);
  return Number.isInteger(id) && id > 0 && id < 2 ** 31 && isProcessAlive(id);
}
