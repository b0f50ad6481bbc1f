import { base64ToImageUrl, extractImageUrlFromText } from '../media/imageText';
import { firstPercentage, firstText, pathsOf, valueAt } from './readFields';

/** An image is an address: of the web, or a data address that holds the picture itself. */

const asList = (value: unknown): unknown[] =>
  Array.isArray(value) ? value : value === undefined || value === null ? [] : [value];

function imageOf(element: unknown, format?: string): string | undefined {
  const base64 = firstText(element, ['b64_json']);
  return base64 ? base64ToImageUrl(base64, format) : firstText(element, ['url', 'image_url', 'response_url']);
}

const formatOf = (reply: unknown) => firstText(reply, ['output_format']);

function imagesInData(reply: unknown): string[] {
  const format = formatOf(reply);
  return asList(valueAt(reply, 'data')).flatMap(element => imageOf(element, format) ?? []);
}

/** The first image of a reply in the images API's shape. */
export function extractImageResult(reply: unknown): string | undefined {
  const base64 = firstText(reply, ['b64_json']);
  if (base64) return base64ToImageUrl(base64, formatOf(reply));
  return firstText(reply, ['url', 'image_url']) ?? imagesInData(reply)[0];
}

/** Every image of a reply in the images API's shape. */
export function extractImageResults(reply: unknown): string[] {
  const images = imagesInData(reply);
  return images.length > 0 ? images : asList(extractImageResult(reply)).map(String);
}

const resultNames = ['url', 'image_url', 'b64_json'];

/** Where gateways and chat models put an image; "" is the reply itself. */
const imagePlaces = [
  ...pathsOf([''], ['b64_json', 'image', 'imageUrl', 'url']),
  ...pathsOf(['data.0'], ['b64_json', 'url', 'image_url', 'response_url']),
  'data.0',
  ...pathsOf(['results.0'], ['url', 'image_url']),
  'image_url',
  ...pathsOf(['data'], ['url', 'image_url', 'image', 'imageUrl', 'content']),
  ...pathsOf(['data.result', 'data.output', 'output'], resultNames),
  ...pathsOf(['detail'], ['url', 'image_url']),
  ...pathsOf(['result'], resultNames),
  ...pathsOf(['images.0'], ['url', 'b64_json']),
  'images.0',
  ...pathsOf(['data.images.0'], ['url', 'b64_json']),
  'data.images.0',
];

/** The first image in any known field, also one that stands in a text. */
export function findImageInResponse(reply: unknown): string | undefined {
  for (const candidate of [reply, ...imagePlaces.map(path => valueAt(reply, path))]) {
    if (typeof candidate !== 'string' || !candidate.trim()) continue;
    const image = extractImageUrlFromText(candidate.trim());
    if (image) return image;
  }
  return undefined;
}

const progressNames = ['progress', 'percent', 'task_progress'];

export function readImageTaskProgress(reply: unknown): number | undefined {
  return firstPercentage(reply, [
    ...pathsOf([''], [...progressNames, 'progress_percent']),
    ...pathsOf(['data', 'output', 'detail'], progressNames),
  ]);
}
