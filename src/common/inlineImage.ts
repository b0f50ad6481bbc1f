import { isFilledText } from './texts';
/** The image that a part of a Gemini answer carries. Gateways spell its fields in several ways. */
export interface InlineImage {
  mimeType: string;
  /** Base64, or a data URL. */
  data: string;
}

type Fields = Record<string, unknown>;

const fieldsOf = (value: unknown): Fields =>
  typeof value === 'object' && value !== null ? (value as Fields) : {};

export function inlineImageOf(part: unknown): InlineImage | undefined {
  const given = fieldsOf(part);
  const [snake, camel, image, imageData] = ['inline_data', 'inlineData', 'image', 'imageData'].map(name =>
    fieldsOf(given[name]),
  ) as [Fields, Fields, Fields, Fields];
  const data = [snake.data, camel.data, image.data, imageData.data].find(isFilledText);
  const types = [snake.mime_type, camel.mimeType, image.mime_type, image.mimeType, imageData.mimeType];
  return data === undefined ? undefined : { data, mimeType: types.find(isFilledText) ?? 'image/png' };
}
