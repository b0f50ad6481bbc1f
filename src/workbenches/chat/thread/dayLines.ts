import { formatUnixTime } from '@/account/wallet/dates';
import { formatDayLabel } from '@/common/dayLabel';

/** The date line above each message; undefined where the day hasn't changed. */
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
