import { useVirtualizer } from '@tanstack/react-virtual';
import { ChevronDown, ChevronUp, Clock } from 'lucide-react';
import { useState } from 'react';
import type { WordTime } from '@/common/bridge/speechApi';
import { containsQuery } from '@/common/texts';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { SearchInput } from '@/kit/controls/SearchInput';
import styles from './subtitles.module.css';
import { subtitleTime, type WordTimestamps } from './wordCues';

const rowHeight = 28;

interface WordTimestampsPanelProps {
  timestampData: WordTimestamps | undefined;
  onExportSRT(): void;
  onExportVTT(): void;
}

/** When each word of a speech is heard, and the way to its subtitles. */
export function WordTimestampsPanel({ timestampData, onExportSRT, onExportVTT }: WordTimestampsPanelProps) {
  const [isOpen, setOpen] = useState(false);
  const [search, setSearch] = useState('');
  if (!timestampData) return null;
  const { timestamps, duration } = timestampData;
  const figures = [
    ['总词数', String(timestamps.length)],
    ['总时长', subtitleTime(duration, '.')],
    ['平均词长', timestamps.length ? `${Math.round(duration / timestamps.length)}ms` : '—'],
  ];
  return (
    <section className="cx-column cx-frame" aria-label="词级别时间戳">
      <header className={`cx-row ${styles.head}`}>
        <Clock size={15} aria-hidden />
        <h4>词级别时间戳</h4>
        <IconButton label={isOpen ? '收起' : '展开'} aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          {isOpen ? <ChevronUp /> : <ChevronDown />}
        </IconButton>
      </header>
      <dl className={styles.figures}>
        {figures.map(([label, value]) => (
          <div key={label}>
            <dt className="cx-fine">{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
      {isOpen && <SearchInput value={search} onChange={setSearch} placeholder="搜索单词..." />}
      <div className="cx-wrap">
        <Button variant="secondary" size="sm" onClick={onExportSRT}>
          导出 SRT 字幕
        </Button>
        <Button variant="secondary" size="sm" onClick={onExportVTT}>
          导出 VTT 字幕
        </Button>
      </div>
      {isOpen && <WordTable words={timestamps.filter(({ word }) => containsQuery([word], search))} />}
    </section>
  );
}

/** A long speech has thousands of words: only those in view are drawn. */
function WordTable({ words }: { words: readonly WordTime[] }) {
  const [scroller, setScroller] = useState<HTMLDivElement | null>(null);
  const rows = useVirtualizer({
    count: words.length,
    getScrollElement: () => scroller,
    estimateSize: () => rowHeight,
    overscan: 8,
  });
  const shown = rows.getVirtualItems();
  const above = shown[0]?.start ?? 0;
  const below = rows.getTotalSize() - (shown.at(-1)?.end ?? 0);
  return (
    <div ref={setScroller} className={styles.words}>
      <table aria-rowcount={words.length + 1}>
        <thead>
          <tr>
            {['单词', '开始时间', '结束时间'].map(title => (
              <th key={title}>{title}</th>
            ))}
          </tr>
        </thead>
        <tbody>
          <tr aria-hidden style={{ height: above }} />
          {shown.map(({ index }) => {
            const { word = '', begin_time = 0, end_time = 0 } = words[index] ?? {};
            return (
              <tr key={index} aria-rowindex={index + 2} style={{ height: rowHeight }}>
                <td>{word}</td>
                <td>{subtitleTime(begin_time, '.')}</td>
                <td>{subtitleTime(end_time, '.')}</td>
              </tr>
            );
          })}
          <tr aria-hidden style={{ height: below }} />
        </tbody>
      </table>
    </div>
  );
}
