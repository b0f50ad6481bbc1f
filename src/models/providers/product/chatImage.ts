/*
 * Asks a chat model for a picture through the completions route and pulls the image's address out
 * of the text it answers. The ratio is written into the prompt, a reference travels as a second
 * content part, and `readImage` turns the answer into an address or a failed task. The reference
 * is loaded before the paid post, so an unreadable one ends the run without an order.
 */
import { productBase } from '../../contract/endpoints';
import type { ModelRequest } from '../../contract/generationParams';
import { ratioOf } from '../../contract/requestFields';
import { upstreamName } from '../../contract/upstreamName';
import { referenceImagesOf } from '../../image/imageRequest';
import { extractImageUrlFromText } from '../../media/imageText';
import { firstText } from '../../tasks/readFields';
import { TaskFailedError } from '../../tasks/taskFailedError';
import { postPaid } from '../../transport/gateway';
import { inlineImage } from './inlineImage';

/** A chat model knows a ratio by its words rather than by its numbers. */
const aspectRatioWording: Record<string, string> = {
  '1:1': '1:1 (square)',
  '16:9': '16:9 (widescreen landscape)',
  '9:16': '9:16 (vertical portrait)',
  '4:3': '4:3 (landscape)',
  '3:4': '3:4 (portrait)',
  '3:2': '3:2 (landscape)',
  '2:3': '2:3 (portrait)',
  '21:9': '21:9 (ultra-wide landscape)',
};

/**
 * Up to 500 characters of the answer go into the error, so that the user sees what the model said
 * instead.
 */
function readImage(content: string): string {
  const url = extractImageUrlFromText(content);
  if (url) return url;
  throw new TaskFailedError(`图片生成失败：模型返回了文本而不是图片\n\n返回内容：\n${content.slice(0, 500)}`);
}

/** Has a chat model draw: it answers with a text that holds the image's address. */
export async function generateChatImage(request: ModelRequest): Promise<string> {
  const { model, prompt, aspectRatio, apiEndpoint } = request;
  const ratio = ratioOf(aspectRatio);
  // `16:9` is sent as `16:9 (widescreen landscape)`; a ratio missing from the table goes as it is.
  const wish = ratio
    ? `\n\nPlease generate an image with aspect ratio ${aspectRatioWording[ratio] ?? ratio}.`
    : '';
  // Further references are dropped; with none, the content is the text alone.
  const [reference] = referenceImagesOf(request);
  const content = [
    { type: 'text', text: prompt + wish },
    ...(reference ? [{ type: 'image_url', image_url: { url: await inlineImage(reference) } }] : []),
  ];
  const body = { model: upstreamName(model), messages: [{ role: 'user', content }], stream: false };
  const url = `${productBase(apiEndpoint)}/v1/chat/completions`;
  const reply = await postPaid(url, request, body);
  const answer = firstText(reply, ['choices.0.message.content']);
  if (!answer) throw new Error('无法从响应中提取图片数据');
  return readImage(answer);
}
