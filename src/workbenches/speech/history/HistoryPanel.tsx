import { ChevronDown, History } from 'lucide-react';
import { useState } from 'react';
import { formatDayLabel } from '@/common/dayLabel';
import { groupBy } from '@/common/groupBy';
import { useVoicePreview } from '@/console/model/voices/useVoicePreview';
import { toast } from '@/kit/dialogs/toast';
import { EmptyState } from '@/kit/status/EmptyState';
import type { SpeechPanelProps } from '../shell/pages';
import { ttsHistoryStore, useTtsHistory } from '../stores/ttsHistory';
import { HistoryItem } from './HistoryItem';
import styles from './history.module.css';
import { useVoiceNames, voiceLabelOf } from './voiceNames';

/** The browser's name for a sound that is gone, or is none. */
const isUnreadable = (error: unknown) => error instanceof DOMException && error.name === 'NotSupportedError';

const reportSilence = (error: unknown) =>
  toast.warning(
    isUnreadable(error)
      ? '音频已失效（早期记录只存了上游临时链接），可用「重新生成」重出一条'
      : '音频播放失败，可能已失效',
  );

/** The speeches that were made on a page, by their days. */
export function HistoryPanel({ page, onApplied }: SpeechPanelProps) {
  const all = useTtsHistory();
  const names = useVoiceNames();
  /** The days that are no longer as they were at first. */
  const [turned, setTurned] = useState<readonly string[]>([]);
  const player = useVoicePreview(id => ttsHistoryStore.get(id)?.audioUrl, true, reportSilence);
  const entries = all.filter(entry => entry.page === page);
  if (entries.length === 0) {
    if (!ttsHistoryStore.available) {
      return (
        <EmptyState size="sm" title="本机存储不可用" hint="暂时无法读取配音记录，请重启 Tavrel 后重试" />
      );
    }
    return (
      <EmptyState size="sm" icon={<History />} title={all.length ? '本页暂无生成记录' : '暂无生成记录'} />
    );
  }
  const turn = (day: string) =>
    setTurned(turned.includes(day) ? turned.filter(other => other !== day) : [...turned, day]);
  const days = [...groupBy(entries, ({ createdAt }) => formatDayLabel(createdAt / 1000))];
  // A year of them would take seconds to draw.
  const isOpen = (day: string) =>
    turned.includes(day) !== (day === days[0]?.[0] || ['今天', '昨天'].includes(day));
  return days.map(([day, ofDay]) => (
    <section key={day} aria-label={day}>
      <button type="button" className={styles.day} aria-expanded={isOpen(day)} onClick={() => turn(day)}>
        <ChevronDown size={14} aria-hidden />
        {day}
      </button>
      {isOpen(day) &&
        ofDay.map(entry => (
          <HistoryItem
            key={entry.id}
            entry={entry}
            voiceName={voiceLabelOf(entry.voiceName, names)}
            playing={player.playingId === entry.id}
            onTogglePlay={() => player.toggle(entry.id)}
            onApplied={onApplied}
          />
        ))}
    </section>
  ));
}
