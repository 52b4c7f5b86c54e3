// The knowledge kernel in a process of its own, so that imports and searches never hold up a chat.
import { errorMessage } from '../../../common/errors.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import { exitWithParent } from '../../../platform/foundation/process/parent-watch.ts';
import { encodeLine, readLines, type ServiceLine } from './protocol.ts';
import { createKnowledgeService } from './service.ts';

// Whatever a plug-in or a worker prints goes to the host's log, and never between the protocol's lines.
const write = process.stdout.write.bind(process.stdout);
process.stdout.write = process.stderr.write.bind(process.stderr);

function send(line: ServiceLine): void {
  if (!process.stdout.writable) process.exit(0);
  write(encodeLine(line));
}

const service = createKnowledgeService(send);
process.stdin.on('data', readLines(service.handleLine));
process.on('SIGTERM', exitWithParent(service.close));
// Ctrl+C reaches the terminal's whole process group, but it is the host's to say what that means.
process.on('SIGINT', () => {});
process.on('uncaughtException', (error) => {
  send({ t: 'event', name: EVENTS.knowledge.serviceError, payload: { error: errorMessage(error) } });
});
