import { isScalarChannel, propertyChannels } from '../../../animation/channels';
import type { ElementPatch, TimelineElement } from '../../../model/elements';
import type { Keyframe } from '../../../model/keyframes';
import { readNumberParam } from '../../../model/params';

type Look = Pick<TimelineElement, 'params' | 'animations'>;

const SCALE_X = { propertyPath: 'transform.scaleX', fallback: 1 };
const ROTATION = { propertyPath: 'transform.rotate', fallback: 0 };

/** Changes a property with all its keyframes: where it has any, its own value doesn't show. */
function changeProperty(
  { params, animations }: Look,
  { propertyPath, fallback }: typeof ROTATION,
  { factor = 1, offset = 0 },
): Look {
  const change = (value: number) => value * factor + offset;
  const changed = { ...params, [propertyPath]: change(readNumberParam(params, propertyPath, fallback)) };
  const channel = propertyChannels({ animations, propertyPath }).value;
  if (!isScalarChannel(channel)) return { params: changed, animations };
  const keys = channel.keys.map(
    ({ leftHandle, rightHandle, ...key }): Keyframe => ({
      ...key,
      value: change(key.value),
      ...(leftHandle && { leftHandle: { ...leftHandle, dv: leftHandle.dv * factor } }),
      ...(rightHandle && { rightHandle: { ...rightHandle, dv: rightHandle.dv * factor } }),
    }),
  );
  return { params: changed, animations: { ...animations, [propertyPath]: { ...channel, keys } } };
}

/** Left and right as they are seen: with its angle kept, a picture that lies on its side would turn upside down. */
export function mirrorHorizontally(element: Look): ElementPatch {
  return changeProperty(changeProperty(element, SCALE_X, { factor: -1 }), ROTATION, { factor: -1 });
}

/** A quarter turn clockwise. After four of them every angle is as it was. */
export function rotate90(element: Look): ElementPatch {
  const { propertyPath, fallback } = ROTATION;
  const channel = propertyChannels({ animations: element.animations, propertyPath }).value;
  const first = isScalarChannel(channel) ? channel.keys[0]?.value : undefined;
  const angle = first ?? readNumberParam(element.params, propertyPath, fallback);
  return changeProperty(element, ROTATION, { offset: angle >= 270 ? -270 : 90 });
}
