const NEWLINE = 0x0a;

/** Gives a listener for a stream's bytes that hands on each finished line as text, trimmed, unless it is blank. */
export function splitLines(onLine: (line: string) => void): (chunk: Buffer) => void {
  let unfinished: Buffer[] = [];
  return (chunk) => {
    let start = 0;
    for (let end; (end = chunk.indexOf(NEWLINE, start)) >= 0; start = end + 1) {
      const last = chunk.subarray(start, end);
      const line = (unfinished.length > 0 ? Buffer.concat([...unfinished, last]) : last).toString().trim();
      unfinished = [];
      if (line) onLine(line);
    }
    if (start < chunk.length) unfinished.push(chunk.subarray(start));
  };
}

export function withoutCarriageReturn(line: string): string {
  return line.endsWith('\r') ? line.slice(0, -1) : line;
}
