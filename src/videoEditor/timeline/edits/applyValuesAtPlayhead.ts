import { hasPropertyKeyframes, snapToKeyframeTime } from '../../animation/readKeyframes';
import type { TimelineElement } from '../../model/elements';
import type { FrameRate } from '../../model/frames';
import type { ParamValue } from '../../model/params';
import type { MediaTime } from '../../model/time';
import { upsertElementKeyframe } from './keyframeCommands';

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
  /** By property path. */
  values: Record<string, ParamValue | undefined>;
}): Pick<TimelineElement, 'params' | 'animations'> {
  const time = playheadTime - element.startTime;
  const params = { ...element.params };
  let keyed = element;
  for (const [propertyPath, value] of Object.entries(values)) {
    if (value === undefined) continue;
    const property = { animations: element.animations, propertyPath };
    if (!hasPropertyKeyframes(property)) params[propertyPath] = value;
    else if (time >= 0 && time <= element.duration)
      keyed = upsertElementKeyframe(keyed, {
        propertyPath,
        time: snapToKeyframeTime({ ...property, time, fps }),
        value,
      });
  }
  return { params, animations: keyed.animations };
}
