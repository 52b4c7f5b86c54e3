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
