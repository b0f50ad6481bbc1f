/*
 * Checks how a message and its attachments become chat parts, and how those parts are converted
 * for the Anthropic and Responses protocols. Gemini parts are made straight from attachments, so
 * they are tested apart. Nothing has to be fetched: the files are embedded as data URLs, save a
 * film that is only named and a web picture whose link is passed on.
 */
import { expect, it } from 'vitest';
import { toAnthropicContent } from '../protocols/anthropic';
import { attachmentToGeminiPart } from '../protocols/gemini';
import { toResponsesContent } from '../protocols/responses';
import type { Attachment } from './attachments';
import { toChatContent } from './chatContent';

/**
 * The default content, one letter x, is eA== in base64, which the expectations below spell out.
 */
const dataUrl = (type: string, bytes: string | Uint8Array = 'x') =>
  `data:${type};base64,${Buffer.from(bytes).toString('base64')}`;
/**
 * Without a file type the attachment counts as a document, since its type is then not 'image'.
 */
const file = (name: string, url: string, fileType?: Attachment['fileType']) =>
  ({ type: fileType === 'image' ? 'image' : 'file', name, url, fileType }) as const;
const contentOf = (content: string, ...attachments: Attachment[]) =>
  toChatContent({ role: 'user', content, attachments: attachments as never });

const jpeg = file('a.jpg', dataUrl('image/jpeg'), 'image');
const wav = file('a.wav', dataUrl('audio/x-wav'), 'audio');
const pdf = file('a.pdf', dataUrl('application/pdf'), 'document');
const webImage = file('b.png', 'https://a.test/b.png', 'image');

it('carries what chat completions take, and names the rest', async () => {
  expect(await contentOf(' 看 ', jpeg)).toEqual([
    { type: 'text', text: '看' },
    { type: 'image_url', image_url: { url: jpeg.url } },
  ]);
  // Blank content adds no text part. Sound travels as bare base64 after the comma, while a PDF
  // keeps its whole data URL.
  expect(await contentOf('', wav, pdf)).toEqual([
    { type: 'input_audio', input_audio: { data: 'eA==', format: 'wav' } },
    { type: 'file', file: { filename: 'a.pdf', file_data: pdf.url } },
  ]);
  // The film is never loaded, and AAC is neither a listed sound format nor text. With the note as
  // the only part, the result is a plain string instead of a list.
  const unsent = [file('v.mp4', 'asset://v', 'video'), file('a.aac', dataUrl('audio/aac'), 'audio')];
  expect(await contentOf(' ', ...unsent)).toBe('attachments:\n- video: v.mp4\n- audio: a.aac');
});

// Either the MIME type or the extension is enough to count as text: the first row has only the
// type, the other two only the extension.
it.each([
  ['in UTF-8', '剧本：海边的猫', 'text/plain', 'a.bin'],
  ['in GBK', Uint8Array.of(0xba, 0xa3, 0xb1, 0xdf), '', 'a.md'],
  ['in UTF-16, big endian', Uint8Array.of(0xfe, 0xff, 0x6d, 0x77, 0x8f, 0xb9), '', 'a.txt'],
])('reads text documents %s', async (_, bytes, type, name) => {
  const text = typeof bytes === 'string' ? bytes : '海边';
  expect(await contentOf('', file(name, dataUrl(type, bytes)))).toBe(`【附件 ${name}】\n${text}`);
});

it('sends the beginning of a long document', async () => {
  // These are 180,000 bytes, or 240,000 characters of base64. That is below the 266,672 that get
  // decoded, so the cut seen here is the one at 50,000 characters.
  const long = file('a.txt', dataUrl('text/plain', '字'.repeat(60_000)));
  expect(await contentOf('', long)).toMatch(/^【附件 a\.txt】\n字{50000}\n…（内容过长已截断）$/);
});

it('is converted for the other protocols', async () => {
  const content = await contentOf('看', jpeg, webImage, pdf, wav);
  const note = 'attachments:\n- audio: audio.wav';
  // The web picture is missing here because only embedded files become blocks, and the sound is
  // replaced by a note.
  expect(toAnthropicContent(content)).toEqual([
    { type: 'text', text: '看' },
    { type: 'image', source: { type: 'base64', media_type: 'image/jpeg', data: 'eA==' } },
    { type: 'document', source: { type: 'base64', media_type: 'application/pdf', data: 'eA==' } },
    { type: 'text', text: note },
  ]);
  expect(toResponsesContent(content)).toEqual([
    { type: 'input_text', text: '看' },
    { type: 'input_image', image_url: jpeg.url },
    { type: 'input_image', image_url: webImage.url },
    { type: 'input_file', filename: 'a.pdf', file_data: pdf.url },
    { type: 'input_text', text: note },
  ]);
  expect(await attachmentToGeminiPart(wav)).toEqual({
    inline_data: { mime_type: 'audio/x-wav', data: 'eA==' },
  });
  // A data URL without the base64 mark can't be split, so only the kind and the name remain.
  expect(await attachmentToGeminiPart(file('v.mp4', 'data:video/mp4,x', 'video'))).toEqual({
    text: 'video: v.mp4',
  });
});
