/*
 * Brings stored elements, and the records inside them, to later layouts: one scale becomes two,
 * mask fields move into params, stickers get a size, and volume goes from gain to decibels. The
 * given record is left as it was, and one with nothing to convert is mostly returned itself. The
 * copy into params takes the fields as it finds them, so the scale has to be split and the volume
 * converted before it.
 */
import { amplitudeToDb, VOLUME_DB_MIN } from '../../model/sound';
import { asNumber, asRecord, asText, type Plain } from './records';
import { inRecord, type Rewrite } from './walk';

const DEFAULT_STICKER_INTRINSIC_SIZE = 200;

const hasSound = ({ type }: Plain) => type === 'audio' || type === 'video';

const splitScaleChannel: Rewrite = channels => {
  const { 'transform.scale': scale, ...others } = channels;
  if (!Array.isArray(asRecord(scale).keyframes)) return channels;
  // The clone keeps the axes from sharing keyframes, where a change to one would show up in the
  // other.
  return { ...others, 'transform.scaleX': scale, 'transform.scaleY': structuredClone(scale) };
};

export const splitScale: Rewrite = element => {
  const { scale, ...transform } = asRecord(element.transform);
  // The number marks the old layout. It is gone afterwards, so a second run changes nothing.
  if (typeof scale !== 'number') return element;
  const split = { ...element, transform: { ...transform, scaleX: scale, scaleY: scale } };
  return inRecord('animations', inRecord('channels', splitScaleChannel))(split);
};

/**
 * A mask of { stroke: { width: 3 } } gets feather 0, inverted false, strokeColor '#ffffff' and
 * strokeWidth 3. These values win over params of the same names.
 */
export const moveMaskFieldsIntoParams: Rewrite = ({ feather, inverted, stroke, ...mask }) => ({
  ...mask,
  params: {
    ...asRecord(mask.params),
    feather: asNumber(feather) ?? 0,
    inverted: inverted === true,
    strokeColor: asText(asRecord(stroke).color) ?? '#ffffff',
    strokeWidth: asNumber(asRecord(stroke).width) ?? 0,
  },
});

export const addStickerSize: Rewrite = element => {
  // One side alone doesn't count: both are then set to the default.
  const hasSize = typeof element.intrinsicWidth === 'number' && typeof element.intrinsicHeight === 'number';
  if (element.type !== 'sticker' || hasSize) return element;
  return {
    ...element,
    intrinsicWidth: DEFAULT_STICKER_INTRINSIC_SIZE,
    intrinsicHeight: DEFAULT_STICKER_INTRINSIC_SIZE,
  };
};

export const addStrokeAlignment = inRecord('params', params => ({
  ...params,
  strokeAlign: asText(params.strokeAlign) ?? 'center',
}));

const gainToDb = (gain: unknown) =>
  Math.max(amplitudeToDb({ amplitude: asNumber(gain) ?? 1 }), VOLUME_DB_MIN);

/**
 * An absent volume counts as a gain of 1 and gives 0 dB, 0.1 gives -20. The result can't be told
 * from a gain, so a second run would convert it again.
 */
export const convertVolumeToDecibels: Rewrite = element =>
  hasSound(element) ? { ...element, volume: gainToDb(element.volume) } : element;

const textFields = [
  'content',
  'fontSize',
  'fontFamily',
  'color',
  'textAlign',
  'fontWeight',
  'fontStyle',
  'textDecoration',
  'letterSpacing',
  'lineHeight',
];
const backgroundFields = ['enabled', 'color', 'cornerRadius', 'paddingX', 'paddingY', 'offsetX', 'offsetY'];

/**
 * Only undefined is left out; null, false and 0 are copied.
 */
function pick(source: unknown, fields: string[], prefix = ''): Plain {
  const entries = fields.map(field => [prefix + field, asRecord(source)[field]]);
  return Object.fromEntries(entries.filter(([, value]) => value !== undefined));
}

/** An absent field gives no param, so that the default holds. */
export const copyFieldsIntoParams: Rewrite = element => {
  const { x, y } = asRecord(asRecord(element.transform).position);
  // Later spreads win, so the element's own fields replace params of the same name. An x of 7
  // becomes 'transform.positionX': 7, and the old fields stay on the element as well.
  const params = {
    ...asRecord(element.params),
    ...pick({ positionX: x, positionY: y }, ['positionX', 'positionY'], 'transform.'),
    ...pick(element.transform, ['scaleX', 'scaleY', 'rotate'], 'transform.'),
    ...pick(element, ['opacity', 'blendMode']),
    ...(hasSound(element) && pick(element, ['volume', 'muted'])),
    ...(element.type === 'text' && {
      ...pick(element, textFields),
      ...pick(element.background, backgroundFields, 'background.'),
    }),
  };
  return { ...element, params };
};
