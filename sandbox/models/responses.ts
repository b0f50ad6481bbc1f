import { z } from 'zod';
import { dataEvent, eventStream } from '../eventStream';
import { checkBody } from '../refusal';
import { json } from '../router';
import type { SandboxContext } from '../server';
import { charge, textPrice } from '../site/billing';
import { requireKey } from '../submissions';
import { answerInWords, lastQuestion, tokensOf } from './textAnswer';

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
export function addResponsesRoutes({ router, site }: SandboxContext): void {
  router.on('POST /v1/responses', request => {
    const key = requireKey(request);
    const { model, input, reasoning: asked, stream } = checkBody(responsesRequest, request.json());
    charge(site, key, textPrice, model);
    const answer = answerInWords({ model, ...lastQuestion(input), thinking: asked !== undefined });
    if (!stream) {
      const content = [{ type: 'output_text', text: answer.text }];
      return json({ model, output: [{ type: 'reasoning' }, { type: 'message', content }] });
    }
    const deltas = (type: string, said: string) => tokensOf(said).map(delta => dataEvent({ type, delta }));
    return eventStream([
      dataEvent({ type: 'response.created', response: { model, error: null } }),
      ...deltas('response.reasoning_summary_text.delta', answer.reasoning),
      ...deltas('response.output_text.delta', answer.text),
      dataEvent({ type: 'response.completed', response: { error: null } }),
    ]);
  });
}
