import { z } from 'zod';
import type { SandboxContext } from '../context';
import { dataEvent, eventStream } from '../eventStream';
import { frameOf } from '../media/frame';
import { checkBody } from '../refusal';
import { json, type SandboxRequest } from '../router';
import { charge, textPrice } from '../site/billing';
import { requireKey } from '../submissions';
import { lastQuestion, piecesOf, type TextAnswer, waitFor } from './textAnswer';
import { checkSettings } from './textRules';

const text = z.string();
const part = z.discriminatedUnion('type', [
  z.strictObject({ type: z.literal('text'), text }),
  z.strictObject({
    type: z.literal('image_url'),
    image_url: z.strictObject({ url: text.regex(/^(data:|https?:)/) }),
  }),
  z.strictObject({
    type: z.literal('input_audio'),
    input_audio: z.strictObject({ data: z.base64().min(1), format: z.enum(['wav', 'mp3']) }),
  }),
  z.strictObject({
    type: z.literal('file'),
    file: z.strictObject({ filename: text, file_data: text.startsWith('data:application/pdf') }),
  }),
]);

const chatRequest = z.strictObject({
  model: text.min(1),
  messages: z
    .array(
      z.strictObject({
        role: z.enum(['system', 'user', 'assistant']),
        content: z.union([text.min(1), z.array(part).min(1)]),
      }),
    )
    .min(1),
  stream: z.boolean().default(false),
  temperature: z.number().min(0).max(2).optional(),
  max_tokens: z.number().int().positive().optional(),
  max_completion_tokens: z.number().int().positive().optional(),
  thinking: z.strictObject({ type: z.literal('enabled') }).optional(),
});

type ChatRequest = z.output<typeof chatRequest>;

/** Chat completions, whole or streamed. */
export function addChatRoutes({ router, media, site, texts }: SandboxContext): void {
  /** Some models of this route make pictures, and give their addresses in the text. */
  async function answerOf(
    { model, messages, thinking, ...limits }: ChatRequest,
    { origin, path }: SandboxRequest,
  ): Promise<TextAnswer> {
    const question = lastQuestion(messages);
    const maxTokens = limits.max_completion_tokens ?? limits.max_tokens;
    if (!/^grok-.*image/.test(model)) {
      return texts.answer(path, { ...question, model, thinking: thinking !== undefined, maxTokens });
    }
    const picture = {
      ...frameOf('1k', '1:1'),
      prompt: question.text,
      references: question.attachments.length,
    };
    const text = `Here is your image: ${media.add(origin, 'png', 'picture', picture)}.`;
    return { reasoning: '', text, isCutOff: false };
  }

  const answer = async (request: SandboxRequest) => {
    const key = requireKey(request);
    const body = checkBody(chatRequest, request.json());
    const { model, stream } = body;
    checkSettings(model, body);
    charge(site, key, textPrice, model);
    const said = await answerOf(body, request);
    const { reasoning, text: content, seconds } = said;
    const finish_reason = said.isCutOff ? 'length' : 'stop';
    if (!stream) {
      await waitFor(said);
      const message = { role: 'assistant', content, ...(reasoning && { reasoning_content: reasoning }) };
      return json({ model, choices: [{ message, finish_reason }] });
    }
    const deltas = [
      ...piecesOf(reasoning).map(piece => ({ reasoning_content: piece })),
      ...piecesOf(content).map(piece => ({ content: piece })),
    ];
    const events = [
      ': keep-alive\n\n',
      ...deltas.map(delta => dataEvent({ model, choices: [{ delta }] })),
      dataEvent({ model, choices: [{ delta: {}, finish_reason }] }),
      dataEvent('[DONE]'),
    ];
    return eventStream(events, { seconds });
  };
  router.on('POST /v1/chat/completions', answer);
  router.on('POST /chat/completions', answer);
  // The Ark platform itself, below the base address that the installation names.
  router.on('POST /ark/api/v3/chat/completions', answer);
  router.on('POST /ark-overseas/api/v3/chat/completions', answer);
}
