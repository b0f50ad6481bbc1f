import { isScalarChannel, propertyChannels } from '../../../animation/channels';
import { remapKeyframeValues } from '../../../animation/remapKeyframes';
import type { ElementPatch, TimelineElement } from '../../../model/elements';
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
  const value = readNumberParam(params, propertyPath, fallback) * factor + offset;
  return {
    params: { ...params, [propertyPath]: value },
    animations: remapKeyframeValues({ animations, propertyPath }, factor, offset),
  };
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
