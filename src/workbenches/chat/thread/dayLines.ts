import { formatUnixTime } from '@/account/wallet/dates';
import { formatDayLabel } from '@/common/dayLabel';

/** For each message, the line above it that tells of a new day; undefined where the day goes on. */
export function dayLines(
  messages: readonly { timestamp: number }[],
  now = new Date(),
): (string | undefined)[] {
  const labels = messages.map(({ timestamp }) => formatDayLabel(timestamp / 1000, now));
  return messages.map(({ timestamp }, index) =>
    labels[index] === labels[index - 1]
      ? undefined
      : `${labels[index]} · ${formatUnixTime(timestamp / 1000, 'time-hm')}`,
  );
}
