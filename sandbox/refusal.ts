import type { z } from 'zod';
import { json, type SandboxReply } from './router';

/** Thrown by a route to refuse a request as the gateways do: an error object that says what is wrong. */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly status = 400,
    readonly code = 'invalid_request',
  ) {
    super(message);
  }

  get reply(): SandboxReply {
    return json({ error: { message: this.message, code: this.code, type: 'sandbox_refusal' } }, this.status);
  }
}

/**
 * The body as the schema describes it, or a refusal that names each field that is wrong. This is how the author of an
 * adapter learns that its body is right: describe what the upstream takes, not what the adapter sends.
 */
export function checkBody<Schema extends z.ZodType>(
  schema: Schema,
  body: unknown,
  code?: string,
): z.output<Schema> {
  const result = schema.safeParse(body);
  if (result.success) return result.data;
  const problems = result.error.issues.map(({ path, message }) => `${path.join('.') || 'body'}: ${message}`);
  throw new Refusal(problems.join('; '), 400, code);
}
