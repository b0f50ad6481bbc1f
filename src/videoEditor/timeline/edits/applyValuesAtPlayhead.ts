import { resolvePropertyBinding } from '../../animation/bindings';
import {
  hasPropertyKeyframes,
  listPropertyKeyframes,
  snapToKeyframeTime,
} from '../../animation/readKeyframes';
import { withoutUnseenKeyframes } from '../../animation/unseenKeyframes';
import type { TimelineElement } from '../../model/elements';
import type { FrameRate } from '../../model/frames';
import type { ElementParams, ParamValue } from '../../model/params';
import type { MediaTime } from '../../model/time';
import { upsertElementKeyframe } from './keyframeCommands';

/** The other axis, on which an animation must not leave a picture that is drawn up or moved. */
const otherAxis = (path: string) =>
  path.replace(
    /^(transform\.(?:position|scale))([XY])$/,
    (_, kind, axis) => kind + (axis === 'X' ? 'Y' : 'X'),
  );

/** Before a property that isn't animated changes, it gets the keyframes of the other axis, with its old value. */
function joinOtherAxis(element: TimelineElement, propertyPath: string, next: ParamValue): TimelineElement {
  const { animations } = element;
  const value = resolvePropertyBinding({ element, path: propertyPath })?.getBaseValue() ?? next;
  if (value === next || hasPropertyKeyframes({ animations, propertyPath })) return element;
  return listPropertyKeyframes({ animations })
    .filter(keyframe => keyframe.propertyPath === otherAxis(propertyPath))
    .reduce(
      (keyed, { time, interpolation }) =>
        upsertElementKeyframe(keyed, { propertyPath, time, value, interpolation }),
      element,
    );
}

/** An animated property gets a keyframe instead of a value, and stays as it is while the playhead is outside. */
export function applyValuesAtPlayhead({
  element,
  playheadTime,
  fps,
  values,
}: {
  element: TimelineElement;
  playheadTime: MediaTime;
  fps: FrameRate;
  /** The values by property path. */
  values: Record<string, ParamValue | undefined>;
}): Pick<TimelineElement, 'params' | 'animations'> {
  const time = playheadTime - element.startTime;
  const params: ElementParams = {};
  let keyed = element;
  for (const [propertyPath, value] of Object.entries(values)) {
    if (value === undefined) continue;
    keyed = [propertyPath, otherAxis(propertyPath)].reduce(withoutUnseenKeyframes, keyed);
    keyed = joinOtherAxis(keyed, propertyPath, value);
    const property = { animations: keyed.animations, propertyPath };
    if (!hasPropertyKeyframes(property)) params[propertyPath] = value;
    else if (time >= 0 && time <= element.duration)
      keyed = upsertElementKeyframe(keyed, {
        propertyPath,
        time: snapToKeyframeTime({ ...property, time, fps }),
        value,
      });
  }
  return { params: { ...keyed.params, ...params }, animations: keyed.animations };
}
