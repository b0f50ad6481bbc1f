/*
 * Puts a failed task into words for the error message. The upstream's own message is enough if it
 * says more than that the task failed; otherwise selected fields of the reply follow as JSON. The
 * two exported functions differ only in the words used when there is no message.
 */
import { maskSecrets } from '@/common/redact';
import { firstText, valueAt } from './readFields';

const messagePaths = [
  'error_msg',
  'message',
  'data.error_msg',
  'data.message',
  'detail.failure_reason',
  'error.message',
];

const dumpedFields = [
  'error_msg',
  'message',
  'detail',
  'error',
  'data',
  'trace_id',
  'post_id',
  'model',
  'prompt',
];

function describeFailure(reply: unknown, label: string, withoutDetail: string): string {
  const message = firstText(reply, messagePaths);
  // A bare "生成失败" explains nothing, so it is treated like a missing message and the dump follows
  // it.
  if (message && message !== '生成失败') return `${label}: ${message}`;
  // Id and status are set first and so lead the JSON. Fields that the reply lacks are undefined,
  // which `JSON.stringify` leaves out: `{ id: 7 }` dumps the id alone.
  const dump: Record<string, unknown> = {
    id: valueAt(reply, 'id'),
    status: valueAt(reply, 'status') ?? valueAt(reply, 'task_status'),
  };
  for (const field of dumpedFields) dump[field] = valueAt(reply, field);
  return `${label}: ${message ?? withoutDetail}\n${maskSecrets(JSON.stringify(dump, null, 2))}`;
}

/** A failed image task in words: the upstream's own, else the reply that support can read. */
export function formatTaskFailure(reply: unknown, label: string): string {
  return describeFailure(reply, label, 'no detailed error');
}

/** A failed relayed video task in words. */
export function formatVideoTaskFailure(reply: unknown, label: string): string {
  return describeFailure(reply, label, '未提供详细错误');
}
