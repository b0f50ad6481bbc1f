import { z } from 'zod';
import { dataEvent, eventStream } from '../eventStream';
import { checkBody, Refusal } from '../refusal';
import { json } from '../router';
import type { SandboxContext } from '../server';
import { charge, textPrice } from '../site/billing';
import { requireKey } from '../submissions';
import { answerInWords, lastQuestion, tokensOf } from './textAnswer';

const source = z.strictObject({
  type: z.literal('base64'),
  media_type: z.string().min(1),
  data: z.base64().min(1),
});
const block = z.discriminatedUnion('type', [
  z.strictObject({ type: z.literal('text'), text: z.string().min(1) }),
  z.strictObject({ type: z.literal('image'), source }),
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
export function addAnthropicRoutes({ router, site }: SandboxContext): void {
  router.on('POST /v1/messages', request => {
    const key = requireKey(request);
    if (request.headers['anthropic-version'] !== '2023-06-01') {
      throw new Refusal('anthropic-version: the header is missing');
    }
    const { model, messages, thinking, stream } = checkBody(messagesRequest, request.json());
    charge(site, key, textPrice, model);
    const question = { model, ...lastQuestion(messages), thinking: thinking !== undefined };
    const { reasoning, text } = answerInWords(question);
    if (!stream) {
      const thoughts = reasoning ? [{ type: 'thinking', thinking: reasoning }] : [];
      return json({ model, content: [...thoughts, { type: 'text', text }], stop_reason: 'end_turn' });
    }
    const delta = (fields: object) => named('content_block_delta', { index: 0, delta: fields });
    return eventStream([
      named('message_start', { message: { model, content: [] } }),
      ...tokensOf(reasoning).map(thinking => delta({ type: 'thinking_delta', thinking })),
      ...tokensOf(text).map(text => delta({ type: 'text_delta', text })),
      named('message_stop', {}),
    ]);
  });
}
