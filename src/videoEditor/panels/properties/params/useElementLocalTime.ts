import { usePlayheadValue } from '../../../core/hooks/usePlayheadTime';
import { elementEnd, type TimelineElement } from '../../../model/elements';
import { elementLocalTime } from '../../../model/time';

/**
 * Where the playhead stands in an element, whose end counts as inside. Without `isAnimated` the time stays 0: a row
 * that shows the same value throughout isn't drawn anew for every frame played.
 */
export function useElementLocalTime({
  element,
  isAnimated,
}: {
  element: TimelineElement;
  isAnimated: boolean;
}) {
  return {
    localTime: usePlayheadValue(({ playback }) =>
      isAnimated ? elementLocalTime({ element, time: playback.getCurrentTime() }) : 0,
    ),
    isPlayheadWithinElementRange: usePlayheadValue(({ playback }) => {
      const time = playback.getCurrentTime();
      return element.startTime <= time && time <= elementEnd(element);
    }),
  };
}
