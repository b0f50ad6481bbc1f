import { z } from 'zod';
import type { SandboxContext } from '../context';
import { dataEvent, eventStream } from '../eventStream';
import { checkBody, Refusal } from '../refusal';
import { json } from '../router';
import { charge, textPrice } from '../site/billing';
import { requireKey } from '../submissions';
import { lastQuestion, piecesOf, waitFor } from './textAnswer';

const source = z.strictObject({
  type: z.literal('base64'),
  media_type: z.string().min(1),
  data: z.base64().min(1),
});
/** The largest request and picture, in bytes. Those of a picture are counted in its base64 form. */
const largestRequest = 32 * 1024 * 1024;
const largestPicture = 5 * 1024 * 1024;

const picture = source.refine(({ data }) => data.length <= largestPicture, 'image exceeds 5 MB maximum');
const block = z.discriminatedUnion('type', [
  z.strictObject({ type: z.literal('text'), text: z.string().min(1) }),
  z.strictObject({ type: z.literal('image'), source: picture }),
  z.strictObject({ type: z.literal('document'), source }),
]);

const messagesRequest = z
  .strictObject({
    model: z.string().min(1),
    max_tokens: z.number().int().positive(),
    stream: z.boolean(),
    system: z.string().min(1).optional(),
    thinking: z
      .strictObject({ type: z.literal('enabled'), budget_tokens: z.number().int().min(1024) })
      .optional(),
    messages: z
      .array(
        z.strictObject({
          role: z.enum(['user', 'assistant']),
          content: z.union([z.string().min(1), z.array(block).min(1)]),
        }),
      )
      .min(1),
  })
  .refine(
    ({ max_tokens: most, thinking }) => !thinking || thinking.budget_tokens < most,
    'thinking.budget_tokens: leaves no tokens for the answer',
  );

const named = (type: string, fields: object) => `event: ${type}\n${dataEvent({ type, ...fields })}`;

/** The messages protocol, whole or streamed. */
export function addAnthropicRoutes({ router, site, texts }: SandboxContext): void {
  router.on('POST /v1/messages', async request => {
    const key = requireKey(request);
    if (request.headers['anthropic-version'] !== '2023-06-01') {
      throw new Refusal('anthropic-version: the header is missing');
    }
    if (request.body.length > largestRequest) {
      throw new Refusal('Request exceeds the maximum allowed number of bytes.', 413, 'request_too_large');
    }
    const body = checkBody(messagesRequest, request.json());
    const { model, messages, system = '', thinking, stream } = body;
    charge(site, key, textPrice, model);
    const answer = await texts.answer(request.path, {
      ...lastQuestion(messages),
      model,
      system,
      thinking: thinking !== undefined,
      maxTokens: body.max_tokens,
    });
    const { reasoning, text, seconds } = answer;
    const stop_reason = answer.isCutOff ? 'max_tokens' : 'end_turn';
    if (!stream) {
      await waitFor(answer);
      const thoughts = reasoning ? [{ type: 'thinking', thinking: reasoning }] : [];
      return json({ model, content: [...thoughts, { type: 'text', text }], stop_reason });
    }
    const delta = (fields: object) => named('content_block_delta', { index: 0, delta: fields });
    const events = [
      named('message_start', { message: { model, content: [] } }),
      ...piecesOf(reasoning).map(thinking => delta({ type: 'thinking_delta', thinking })),
      ...piecesOf(text).map(text => delta({ type: 'text_delta', text })),
      named('message_delta', { delta: { stop_reason } }),
      named('message_stop', {}),
    ];
    return eventStream(events, { seconds });
  });
}
