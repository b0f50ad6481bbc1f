import { z } from 'zod';
import { dataEvent, eventStream } from '../eventStream';
import { checkBody } from '../refusal';
import { json, type SandboxRequest } from '../router';
import type { SandboxContext } from '../server';
import { requireKey } from '../submissions';

const part = z.discriminatedUnion('type', [
  z.object({ type: z.literal('text'), text: z.string() }),
  z.object({ type: z.literal('image_url'), image_url: z.object({ url: z.string().min(1) }) }),
  z.looseObject({ type: z.literal('file') }),
  z.looseObject({ type: z.literal('input_audio') }),
  z.looseObject({ type: z.literal('video_url') }),
]);

const chatRequest = z.looseObject({
  model: z.string().min(1),
  messages: z
    .array(
      z.looseObject({
        role: z.enum(['system', 'user', 'assistant', 'tool']),
        content: z.union([z.string(), z.array(part)]),
      }),
    )
    .min(1),
  stream: z.boolean().default(false),
});

/** What a text model of the sandbox says: enough to see who was asked what, and long enough to watch it arrive. */
export function sandboxAnswer(model: string, question: string, attachments = 0): string {
  const seen = attachments > 0 ? `，并看了 ${attachments} 个附件` : '';
  const asked = question.length > 200 ? `${question.slice(0, 200)}…` : question;
  return `我是沙盒里的 ${model}。收到你的问题${seen}：\n\n> ${asked}\n\n这是一段练习回答，用来查看文字如何逐段出现。😀`;
}

function answerOf(request: SandboxRequest) {
  const { model, messages, stream } = checkBody(chatRequest, request.json());
  const content = messages.findLast(({ role }) => role === 'user')?.content ?? '';
  const parts = typeof content === 'string' ? [{ type: 'text' as const, text: content }] : content;
  const question = parts.map(one => (one.type === 'text' ? one.text : '')).join('');
  const attachments = parts.filter(({ type }) => type !== 'text').length;
  return { model, stream, text: sandboxAnswer(model, question, attachments) };
}

/** Chat completions, whole or streamed. */
export function addChatRoutes({ router }: SandboxContext): void {
  const answer = (request: SandboxRequest) => {
    requireKey(request);
    const { model, stream, text } = answerOf(request);
    if (!stream) {
      return json({
        model,
        choices: [{ message: { role: 'assistant', content: text }, finish_reason: 'stop' }],
      });
    }
    const deltas = [...text].map(content => dataEvent({ model, choices: [{ delta: { content } }] }));
    return eventStream([...deltas, dataEvent('[DONE]')]);
  };
  router.on('POST /v1/chat/completions', answer);
  router.on('POST /chat/completions', answer);
}
