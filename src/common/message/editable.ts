const MARKER_OPENING = /<@(?:ask|app):/;
const FIXED_PREFIX = /^(?:（引用应用：|\(cited app: |请处理文件 |Please handle the file )/i;
const UPLOAD_PREFIX = /^(?:（已上传文件：|（已上传图片：|\(uploaded file: |\(uploaded image: )/i;

function holdsFixedMarker(line: string): boolean {
  const start = line.search(MARKER_OPENING);
  return start >= 0 && line.includes('>', start);
}

/**
 * Whether a question holds something that the composer cannot rebuild (an ask, a cited app, a file handed
 * to the agent), so that it must not be edited and run again. Uploads can be rebuilt and do not count.
 */
export function userContentEditBlocked(content: string | null | undefined): boolean {
  const lines = (content ?? '').split(/\r\n?|\n/);
  if (lines.some(holdsFixedMarker)) return true;
  const afterUploads = lines.map((line) => line.trim()).find((line) => !UPLOAD_PREFIX.test(line));
  return FIXED_PREFIX.test(afterUploads ?? '');
}
