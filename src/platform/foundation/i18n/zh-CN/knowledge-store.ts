/*
 * Simplified Chinese messages for storing entries, tags, attachments and past revisions. Unlike
 * the type imports below it, this import is a real runtime dependency, since its value goes into
 * the table.
 */
import { QUEUED_BODY_ZH } from '../../../../common/knowledge/queued-text.ts';
import type { Translation } from '../../../../common/placeholders.ts';
import type en from '../en/knowledge-store.ts';

/**
 * ingestQueued takes the shared constant instead of a typed copy, so the wording here cannot drift
 * from that of other users of the constant. Error texts name the way out, such as passing an ID
 * when a title path like 项目/方案 matches several entries, or adding strip to delete a tag still in
 * use.
 */
export default {
  'knowledge.untitled': '未命名',
  'knowledge.ingestQueued': QUEUED_BODY_ZH,
  'knowledge.badId': '“{id}”不是有效的条目 ID。ID 由 1 至 64 个字母、数字、“_”或“-”组成。',
  'knowledge.entryNotFound': '找不到条目：{id}',
  'knowledge.revisionNotFound': '找不到历史版本：{ts}。可在该条目的历史记录中查看现存的版本。',
  'knowledge.trashNotFound': '回收站中没有该条目：{key}',
  'knowledge.parentNotFound': '找不到上级条目：{parent}。请提供条目 ID，或“项目/方案”这样的标题路径。',
  'knowledge.parentAmbiguous': '路径“{parent}”对应多个条目，请改用其中一个的 ID：{ids}',
  'knowledge.parentIntoSelf': '不能把条目移到它自身或它的下级条目之下。',
  'knowledge.reorderAnchorMissing': '无法排在 {key} 旁边：两者不在同一个上级条目之下。',
  'knowledge.badTag': '标签“{tag}”不可用。标签名不能为空，不能含半角逗号或方括号，也不能移到它自身或它的下级。',
  'knowledge.tagInUse': '仍有 {count} 个条目在使用标签“{tag}”。删除时加上 strip，可一并从这些条目上移除。',
  'knowledge.badAssetName': '附件需要一个文件名。',
} satisfies Translation<typeof en>;
