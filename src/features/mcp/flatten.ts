/*
 * Turns the untyped result of an MCP tool call into one text for the model and a list of pictures.
 * Blocks are rendered in their order and joined with newlines. The renderers share one media
 * array: a picture that fits is pushed into it and leaves a short placeholder in the text, so text
 * and pictures have to be returned together.
 */
import { asList, asRecord, asText, isRecord, type JsonObject } from '../../common/json.ts';
import type { ImagePart } from '../../common/message/record.ts';

/** The longest base64 text of an image that is still shown to the model. */
export const MAX_INLINE_MEDIA_CHARS = 5 * 1024 * 1024;

const BINARY = 'application/octet-stream';

/** A tool's result as one text and its pictures. Base64 never goes into the text, where it would flood the context. */
export function flattenMcpContent(result: unknown): { content: string; media: ImagePart[] } {
  const { content, structuredContent } = asRecord(result);
  const blocks = asList(content);
  const media: ImagePart[] = [];
  // Structured content counts when there are no blocks; otherwise the blocks win and it is
  // ignored.
  if (blocks.length === 0)
    return { content: structuredContent == null ? '' : JSON.stringify(structuredContent), media };
  const parts = blocks.filter((block) => block != null).map((block) => renderBlock(block, media));
  return { content: parts.join('\n'), media };
}

function renderBlock(block: unknown, media: ImagePart[]): string {
  if (!isRecord(block)) return Array.isArray(block) ? JSON.stringify(block) : asText(block);
  switch (block.type) {
    case 'text':
      return asText(block.text);
    case 'image':
      return collectMedia('image', asText(block.mimeType) || 'image/png', asText(block.data), media);
    case 'audio':
      return collectMedia('audio', asText(block.mimeType) || BINARY, asText(block.data), media);
    case 'resource_link':
      return renderResourceLink(block);
    case 'resource':
      return collectResource(block.resource, media);
    default:
      return JSON.stringify(block);
  }
}

function collectMedia(kind: 'image' | 'audio' | 'binary', mimeType: string, data: string, media: ImagePart[]): string {
  if (kind === 'image' && data && data.length <= MAX_INLINE_MEDIA_CHARS) {
    media.push({ type: 'image', mimeType, data });
    return `[image ${mimeType}]`;
  }
  // Four base64 characters carry three bytes, so 8192 characters become 6144 bytes and are
  // reported as ~6KB.
  const approxKb = Math.round((data.length * 3) / 4 / 1024);
  return `[${kind} ${mimeType}, ~${approxKb}KB omitted${kind === 'image' ? ': exceeds inline limit' : ''}]`;
}

function collectResource(resource: unknown, media: ImagePart[]): string {
  if (!isRecord(resource)) return resource === undefined ? '' : JSON.stringify(resource);
  const uri = asText(resource.uri);
  const head = uri ? `[resource ${uri}]` : '[resource]';
  // The check is on the type and not on truth, so an empty text still counts as text.
  if (typeof resource.text === 'string') return uri ? `${head}\n${resource.text}` : resource.text;
  if (!resource.blob) return `${head} ${JSON.stringify(resource)}`;
  const mimeType = asText(resource.mimeType) || BINARY;
  return collectMedia(mimeType.startsWith('image/') ? 'image' : 'binary', mimeType, asText(resource.blob), media);
}

function renderResourceLink({ name, uri, mimeType, description }: JsonObject): string {
  const present = (...values: unknown[]) => values.map(asText).filter(Boolean);
  // Empty parts are filtered out, so a link with just a uri gets no dangling dash, and the
  // parentheses vanish when type and description are both missing.
  const label = present(name, uri).join(' — ') || 'resource';
  const about = present(mimeType, description).join(': ');
  return `[resource_link] ${label}${about && ` (${about})`}`;
}
