import type { ChildProcess } from 'node:child_process';

export interface KillableChild extends Pick<ChildProcess, 'pid' | 'exitCode' | 'signalCode' | 'kill'> {
  /** Ends the whole tree by force. Set on children that signals cannot reach, as in a Windows process container. */
  ostrelKillTree?: () => void;
}

/** Signals a child, with its process group when it was started `detached`. Never fails. */
export function killTree(child: KillableChild | null | undefined, detached: boolean, signal: NodeJS.Signals): void {
  if (!child?.pid) return;
  try {
    if (!child.ostrelKillTree) {
      if (!(detached && signalGroup(child.pid, signal))) child.kill(signal);
    } else if (child.exitCode === null && child.signalCode === null) {
      child.ostrelKillTree();
    }
  } catch {
    // The process is gone, which is what the caller wanted.
  }
}

function signalGroup(leader: number, signal: NodeJS.Signals): boolean {
  try {
    return process.kill(-leader, signal);
  } catch {
    return false;
  }
}
