import { isRecord } from '@/common/isRecord';
import { greatestCommonDivisor } from '../../model/numbers';
import { mediaTimeFromSeconds } from '../../model/time';
import { asList, asNumber } from './records';
import { inElements, inList, inRecord, inSequence, inTracks, type Rewrite } from './walk';

const KNOWN_FRAME_RATES = [24, 30, 48, 60, 120].flatMap(rate => [
  { numerator: rate, denominator: 1 },
  { numerator: rate * 1000, denominator: 1001 },
]);
const FRAME_RATE_MATCH_TOLERANCE = 0.01;
const FRAME_RATE_DENOMINATOR = 1000;

export function migrateFpsToFrameRate(value: unknown): unknown {
  const fps = asNumber(value) ?? 0;
  if (fps <= 0) return value;
  const known = KNOWN_FRAME_RATES.find(
    rate => Math.abs(rate.numerator / rate.denominator - fps) <= FRAME_RATE_MATCH_TOLERANCE,
  );
  const scaled = Math.round(fps * FRAME_RATE_DENOMINATOR);
  const divisor = greatestCommonDivisor(scaled, FRAME_RATE_DENOMINATOR);
  return known ?? { numerator: scaled / divisor, denominator: FRAME_RATE_DENOMINATOR / divisor };
}

const ticks = (seconds: number) => mediaTimeFromSeconds({ seconds });

const inTicks =
  (...fields: string[]): Rewrite =>
  record => {
    const converted = { ...record };
    for (const field of fields)
      if (typeof record[field] === 'number') converted[field] = ticks(record[field]);
    return converted;
  };

/** Rounds a clip's edges, and not its length: clips that touched must neither part nor overlap. */
const spanInTicks: Rewrite = element => {
  const [start = 0, length = 0] = [asNumber(element.startTime), asNumber(element.duration)];
  return { ...element, startTime: ticks(start), duration: ticks(start + length) - ticks(start) };
};

const keyInTicks = inSequence(
  inTicks('time'),
  inRecord('leftHandle', inTicks('dt')),
  inRecord('rightHandle', inTicks('dt')),
);
const channelsInTicks: Rewrite = channels =>
  inSequence(...Object.keys(channels).map(id => inRecord(id, inList('keys', keyInTicks))))(channels);

/** The oldest bookmarks are bare times. */
const bookmarksInTicks: Rewrite = scene => ({
  ...scene,
  bookmarks: asList(scene.bookmarks).map(time =>
    inTicks('time', 'duration')(isRecord(time) ? time : { time }),
  ),
});

export const convertSecondsToTicks = inSequence(
  inRecord('metadata', inTicks('duration')),
  inRecord('settings', settings => ({ ...settings, fps: migrateFpsToFrameRate(settings.fps) })),
  inRecord('timelineViewState', inTicks('playheadTime')),
  inList('scenes', bookmarksInTicks),
  inTracks(inList('transitions', inTicks('duration'))),
  inElements(
    inSequence(
      spanInTicks,
      inTicks('trimStart', 'trimEnd', 'sourceDuration', 'fadeIn', 'fadeOut'),
      inRecord('animations', inRecord('channels', channelsInTicks)),
    ),
  ),
);
