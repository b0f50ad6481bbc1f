import { statusOf } from '../transport/errors';
import { fetchJsonWithRetry, type GatewayReply, jsonHeaders } from '../transport/gateway';
import { endsPoll } from './taskQuery';

const scope = 'grok:';

/**
 * Gateways know a Grok task by its id with or without the scope, and refuse the other form with status 400. Answers
 * how to ask once under every form that may be the right one; `read` answers the result of a finished task.
 */
export function createGrokQuery({
  baseUrl,
  apiKey,
  taskId,
  headers,
}: {
  baseUrl: string;
  apiKey: string;
  taskId: string;
  headers?: Record<string, string>;
}) {
  const bare = taskId.startsWith(scope) ? taskId.slice(scope.length) : taskId;
  const forms = [...new Set([bare, taskId, scope + bare])];
  const refused = new Set<string>();
  /** Before any form was answered, a refusal may only mean that the task is too new to be known. */
  let isKnown = false;

  async function askAs(form: string): Promise<GatewayReply | undefined> {
    try {
      const url = `${baseUrl}/v1/video/query?id=${encodeURIComponent(form)}`;
      const request = { headers: { ...jsonHeaders(apiKey), ...headers } };
      const reply = await fetchJsonWithRetry(url, request, { stage: 'poll' });
      isKnown = true;
      return reply;
    } catch (error) {
      if (endsPoll(error)) throw error;
      if (statusOf(error) === 400) refused.add(form);
      return undefined;
    }
  }

  return async function ask<Result>(read: (reply: GatewayReply) => Result | undefined) {
    for (const form of forms) {
      if (isKnown && refused.has(form)) continue;
      const reply = await askAs(form);
      const result = reply && read(reply);
      if (result !== undefined) return result;
    }
    return undefined;
  };
}
