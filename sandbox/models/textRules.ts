import { Refusal } from '../refusal';
import type { Attachment } from './textAnswer';

/** Facts about text models, from their makers' own documentation. */

/** Whether a model thinks before each answer, asked or not. */
export const thinksByItself = (model: string) =>
  /^(gemini-(2\.5-pro|3)|doubao-seed-2|kimi-k2\.5|glm-4\.7|MiniMax-M2|grok-4)/.test(model);

const readsOnlyWords = (model: string) => /^(deepseek|glm-4\.7|MiniMax-M2)/.test(model);

const pictureTypes = { gemini: /^image\/(png|jpeg|webp|heic|heif)$/, other: /^image\/(png|jpeg|webp|gif)$/ };

/** Refuses pictures that the model can't see: all of them, or those of other formats. */
export function checkPictures(model: string, thread: readonly Attachment[]): void {
  const types = pictureTypes[model.startsWith('gemini') ? 'gemini' : 'other'];
  for (const { kind, url } of thread) {
    if (kind !== 'image') continue;
    if (readsOnlyWords(model)) {
      throw new Refusal(
        'Failed to deserialize the JSON body into the target type: messages[0]: unknown variant `image_url`, expected `text`',
      );
    }
    const type = /^data:([^;,]+)/.exec(url)?.[1];
    if (type && !types.test(type)) throw new Refusal(`Unsupported MIME type: ${type}`);
  }
}

/** Refuses the settings that newer models of a protocol no longer take. */
export function checkSettings(
  model: string,
  { max_tokens: most, temperature = 1 }: { max_tokens?: number; temperature?: number },
): void {
  if (/^gpt-5/.test(model) && most !== undefined) {
    throw new Refusal(
      "Unsupported parameter: 'max_tokens' is not supported with this model. Use 'max_completion_tokens' instead.",
      400,
      'unsupported_parameter',
    );
  }
  if (temperature === 1) return;
  if (/^gpt-5.*-(mini|nano)/.test(model)) {
    throw new Refusal(
      `Unsupported value: 'temperature' does not support ${temperature} with this model. Only the default (1) value is supported.`,
      400,
      'unsupported_value',
    );
  }
  if (model === 'kimi-k2.5') throw new Refusal('invalid temperature: only 1 is allowed for this model');
}
