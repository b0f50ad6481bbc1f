/*
 * Checks the pure rules of the image models without a network: how requests become bodies, prompts
 * and pixel sizes, and how replies and refusals become results and messages. Most cases are table
 * rows that pair an input with the exact outcome. Changing a limit or an order of precedence in a
 * builder or parser should therefore show up as one failing row.
 */
import { describe, expect, it } from 'vitest';
import { order } from '../../../tests/builders/paidOrder';
import { extractImageUrlFromText } from '../media/imageText';
import { buildGeminiImageBody } from './gemini/body';
import { throwImageHttpError } from './gemini/httpErrors';
import { parseGeminiImageResponse } from './gemini/parseReply';
import { buildMjImaginePrompt } from './midjourney/prompt';
import {
  buildRunningHubImagePayload,
  routeRunningHubImage,
  runningHubImageEndpoint,
} from './runningHub/payload';
import { seedreamSizeFor } from './seedream/sizes';

const base = { prompt: '猫', apiKey: 'k', order };

describe('Gemini images', () => {
  it('ask for a size only where the model takes one, and say it in words everywhere', () => {
    // No ratio is given here, so imageConfig holds the size alone, in upper case.
    const pro = buildGeminiImageBody({ model: 'gemini-3-pro-image-preview', prompt: '猫', imageSize: '2k' });
    expect(pro.generationConfig.imageConfig).toEqual({ imageSize: '2K' });
    const flash = buildGeminiImageBody({
      model: 'gemini-2.5-flash-image-preview',
      prompt: ' 猫 ',
      imageSize: '2K',
      aspectRatio: 'Auto',
    });
    // This model gets no imageConfig at all. The size is told in the text instead, 'Auto' adds no
    // ratio, and the blanks around the prompt are trimmed.
    expect(flash.generationConfig).not.toHaveProperty('imageConfig');
    expect(flash.contents[0]?.parts).toEqual([
      { text: expect.stringMatching(/an image\. Target image size 2K\.\n\nVisual subject: 猫$/) },
    ]);
  });

  const candidate = (finishReason: string, ...parts: object[]) => ({
    candidates: [{ finishReason, content: { parts } }],
  });
  // Long enough to pass as base64 data. In the row that uses it, the short word '完成' also sits in
  // an image field and has to be passed over.
  const long = 'A'.repeat(120);

  // A text that is nothing but an address is taken whole, even without a file extension, and its
  // blanks are encoded as %20. Within a sentence, surrounding punctuation and Markdown are cut
  // off, and a plain link such as the one to the terms isn't taken for a picture.
  it.each([
    ['https://h.test/film(1).mp4?sig=1', 'https://h.test/film(1).mp4?sig=1'],
    ['https://h.test/my film.mp4?sig=1', 'https://h.test/my%20film.mp4?sig=1'],
    ['https://h.test/8f3a', 'https://h.test/8f3a'],
    ['图片在这里：https://h.test/a.png，请查收。', 'https://h.test/a.png'],
    ['好了 ![猫(1)](https://h.test/a(1).png) 和 https://h.test/b.png', 'https://h.test/a(1).png'],
    ['Here is your image: https://h.test/a.png.', 'https://h.test/a.png'],
    ['https://h.test/a.png.', 'https://h.test/a.png'],
    ['**https://h.test/a.png**，`https://h.test/b.png`', 'https://h.test/a.png'],
    ['[查看图片](https://h.test/a.png?sign=x_)', 'https://h.test/a.png?sign=x_'],
    ['不能画。见 https://policies.test/terms', undefined],
    ['不能画。见 https://policies.test/terms，或 https://h.test/a.webp?x=1。', 'https://h.test/a.webp?x=1'],
  ])('are addressed as a whole, or where a text shows them: %s', (text, address) => {
    expect(extractImageUrlFromText(text)).toBe(address);
  });

  // A picture marked as a thought loses to the final one. Text parts of one candidate are joined
  // directly, while texts from separate fields are joined by a blank line, with a repeated one
  // kept once.
  it.each([
    [candidate('STOP', { image: { data: 'AAAA' } }), { imageUrl: 'data:image/png;base64,AAAA' }],
    // A draft comes first.
    [
      candidate('STOP', { thought: true, image: { data: 'BBBB' } }, { image: { data: 'AAAA' } }),
      { imageUrl: 'data:image/png;base64,AAAA' },
    ],
    [candidate('STOP', { text: '看 ![x](https://a.test/b.png)' }), { imageUrl: 'https://a.test/b.png' }],
    [candidate('STOP', { text: '我不' }, { text: '会画' }), { textResponse: '我不会画' }],
    [{ data: [{ url: 'https://a.test/c.png' }] }, { imageUrl: 'https://a.test/c.png' }],
    [{ image: '完成', output: { image: long } }, { imageUrl: `data:image/png;base64,${long}` }],
    [{ message: '稍后', data: { message: '稍后', text: '再来' } }, { textResponse: '稍后\n\n再来' }],
  ])('are found wherever a relay puts them: %j', (reply, answer) => {
    expect(parseGeminiImageResponse(reply, { model: 'm' })).toEqual(answer);
  });

  // A SAFETY finish fails even though its text holds a usable picture address. An error without a
  // message is shown as JSON.
  it.each([
    [candidate('SAFETY', { text: 'https://a.test/b.png' }), '安全过滤'],
    [{ id: 't', error: { message: 'quota' } }, 'Gemini API error: quota'],
    [{ error: { code: 7 } }, 'Gemini API error: {"code":7}'],
    [{}, 'unable to extract result'],
  ])('fail with a reason: %j', (reply, message) => {
    expect(() => parseGeminiImageResponse(reply, { model: 'm' })).toThrow(message);
  });

  // The code in the body outranks the status: a 401 with insufficient_quota speaks of the balance,
  // and only a bare 401 blames the key.
  it.each([
    [401, { error: { code: 'insufficient_quota', message: '欠费' } }, '账户余额不足：欠费'],
    [403, { message: '不允许' }, 'HTTP 403：不允许'],
    [401, {}, 'API Key 无效或已过期'],
    [429, {}, /^429: API 请求过于频繁，请稍后再试\n\nPlease retry/],
    [400, { a: 1 }, 'HTTP 400: Bad - {"a":1}'],
  ])('name the next step when they are refused: %d %j', (status, body, message) => {
    expect(() => throwImageHttpError(status, 'Bad', JSON.stringify(body))).toThrow(message);
  });
});

describe('RunningHub images', () => {
  function payload(model: string, more: object = {}, images: string[] = []) {
    const route = routeRunningHubImage(model, undefined, images.length);
    const body = buildRunningHubImagePayload({ ...base, model, ...more }, route, images);
    // The JSON round trip drops undefined fields, so the checks see what would really be sent. The
    // endpoint is added as path to let one expectation cover both.
    return { ...(JSON.parse(JSON.stringify(body)) as object), path: runningHubImageEndpoint(route) };
  }

  // 'auto' depends on the model: it stays, becomes '1:1' or becomes an empty text. Values outside
  // a model's range are moved to its limit: chaos 150 and loraStrength 250 become 100, and width
  // 300 becomes 512.
  it.each([
    ['rhart-image-v1', { aspectRatio: 'auto' }, [], { aspect_ratio: 'auto' }],
    ['rhart-image-n-pro-official', { aspectRatio: 'AUTO' }, [], { aspect_ratio: '1:1' }],
    ['rhart-image-g-2', { aspectRatio: 'auto' }, [], { aspect_ratio: '' }],
    ['rhart-image-z-image-turbo', { aspectRatio: '9:21' }, [], { aspect_ratio: '9:16' }],
    [
      'rhart-image-g',
      { quality: 'g-4', aspectRatio: '3:2' },
      [],
      { aspect_ratio: '1168x784', extra: { model: 'g-4' } },
    ],
    ['rhart-image-n-pro', {}, ['a', 'b'], { model: 'rhart-image-n-pro-edit', image_urls: ['a', 'b'] }],
    ['rhart-image-g-2', {}, ['a'], { model: 'rhart-image-g-2-image-to-image', path: 'image-to-image' }],
    [
      'youchuan-text-to-image-v81',
      { chaos: 150 },
      ['a'],
      { hd: false, path: 'text-to-image', extra: { imageUrl: 'a', chaos: 100, stylize: 0 } },
    ],
    ['rhart-image-x-official', {}, ['a', 'b'], { image_url: 'a', extra: { image: 'a' } }],
    [
      'rhart-image-z-image-turbo-lora',
      { loraStrength: 250 },
      [],
      { output_format: 'jpeg', extra: { strength_model: 100 } },
    ],
    ['wan-2.7-image-edit', { width: 300 }, [], { width: 512, path: 'image-tools' }],
  ])('%s takes %j with %j', (model, more, images, expected) => {
    expect(payload(model, more, images)).toMatchObject(expected);
  });

  it('send no ratio that the model lacks, and no reference for an image from words', () => {
    // This model has no 4:3, and the field is left out rather than filled with another ratio.
    expect(payload('rhart-image-g', { aspectRatio: '4:3' })).not.toHaveProperty('aspect_ratio');
    // The explicit type wins over the two counted images. The payload then ignores the reference
    // it is given, because the route decides what is sent.
    const route = routeRunningHubImage('rhart-image-n-pro', 'TXT2IMG', 2);
    expect(route.category).toBe('text-to-image');
    const body = buildRunningHubImagePayload({ ...base, model: route.model }, route, ['a']);
    expect(JSON.stringify(body)).not.toContain('image_url');
  });
});

// The three rows with 16:9 or 4:3 keep their ratio exactly, for example 2368 / 1776 = 4 / 3,
// whereas 5:4 ends as a square. A size name isn't a fixed pixel count: '4K' on the pro model
// yields fewer pixels than '3k' on the first.
it.each([
  ['seedream-5-0-260128', '3k', '16:9', '4096x2304'],
  ['seedream-5-0-260128', '1K', '5:4', '2048x2048'],
  ['dola-seedream-5-0-pro-260628', '4K', '4:3', '2368x1776'],
  ['another', undefined, '4:3', '2304x1728'],
])('Seedream sizes: %s %s %s', (model, size, ratio, pixels) => {
  expect(seedreamSizeFor(model, size, ratio)).toBe(pixels);
});

// A flag in the prompt wins over the setting, but '--ar' without a value doesn't count, so the
// ratio is still added. '--niji' and even a bare '--v' keep the default version away. Chaos 250 is
// cut to 100, stylize 12.6 is rounded to 13, and chaos 0 adds nothing.
it.each([
  ['猫 --ar 1:1', { aspectRatio: '16:9', chaos: 250, stylize: 12.6 }, '猫 --ar 1:1 --c 100 --s 13 --v 8.2'],
  ['猫 --niji', { aspectRatio: 'auto', chaos: 0 }, '猫 --niji'],
  ['猫 --ar', { aspectRatio: '16:9' }, '猫 --ar --ar 16:9 --v 8.2'],
  [' 猫 --v', {}, '猫 --v'],
])('Midjourney flags: %s %j', (prompt, more, expected) => {
  expect(buildMjImaginePrompt({ prompt, ...more })).toBe(expected);
});
