import { z } from 'zod';
import type { SandboxContext } from '../context';
import { dataEvent, eventStream } from '../eventStream';
import { checkBody } from '../refusal';
import { json } from '../router';
import { charge, textPrice } from '../site/billing';
import { requireKey } from '../submissions';
import { lastQuestion, piecesOf, waitFor } from './textAnswer';

const text = z.string().min(1);
const part = z.discriminatedUnion('type', [
  z.strictObject({ type: z.literal('input_text'), text }),
  z.strictObject({ type: z.literal('input_image'), image_url: text.regex(/^(data:|https?:)/) }),
  z.strictObject({ type: z.literal('input_file'), filename: text, file_data: text.startsWith('data:') }),
]);

const responsesRequest = z.strictObject({
  model: text,
  instructions: text.optional(),
  input: z
    .array(
      z.strictObject({
        role: z.enum(['system', 'user', 'assistant']),
        content: z.union([text, z.array(part).min(1)]),
      }),
    )
    .min(1),
  stream: z.boolean(),
  max_output_tokens: z.number().int().min(16).optional(),
  reasoning: z.strictObject({ effort: z.enum(['low', 'medium', 'high']), summary: text }).optional(),
});

/** The responses protocol, whole or streamed. */
export function addResponsesRoutes({ router, site, texts }: SandboxContext): void {
  router.on('POST /v1/responses', async request => {
    const key = requireKey(request);
    const body = checkBody(responsesRequest, request.json());
    const { model, input, instructions = '', reasoning: asked, stream } = body;
    charge(site, key, textPrice, model);
    const question = lastQuestion(input);
    const answer = await texts.answer(request.path, {
      ...question,
      model,
      system: [instructions, question.system].filter(Boolean).join('\n'),
      thinking: asked !== undefined,
      maxTokens: body.max_output_tokens,
    });
    const status = answer.isCutOff ? 'incomplete' : 'completed';
    const end = { status, ...(answer.isCutOff && { incomplete_details: { reason: 'max_output_tokens' } }) };
    if (!stream) {
      await waitFor(answer);
      const content = [{ type: 'output_text', text: answer.text }];
      return json({ model, ...end, output: [{ type: 'reasoning' }, { type: 'message', content }] });
    }
    const deltas = (type: string, said: string) => piecesOf(said).map(delta => dataEvent({ type, delta }));
    const events = [
      dataEvent({ type: 'response.created', response: { model, error: null } }),
      ...deltas('response.reasoning_summary_text.delta', answer.reasoning),
      ...deltas('response.output_text.delta', answer.text),
      dataEvent({ type: `response.${status}`, response: { ...end, error: null } }),
    ];
    return eventStream(events, { seconds: answer.seconds });
  });
}
