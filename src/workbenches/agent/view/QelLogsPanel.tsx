/*
 * Polls the host for the runtime's log while mounted and shows it as one text. Each answer
 * replaces the whole text, and only a text that differs scrolls the view to its end, so a reader
 * who has scrolled up stays there while the log is quiet.
 */
import { useEffect, useRef, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { copyWithToast } from '@/kit/dialogs/copyWithToast';
import { agentHost } from '../runtime/useAgentRuntime';
import styles from './workspace.module.css';

const refreshMs = 1500;

/** The last lines of the runtime's log, as they come. */
export function QelLogsPanel({ onClose }: { onClose(): void }) {
  const [text, setText] = useState('');
  const lines = useRef<HTMLPreElement>(null);
  useEffect(() => {
    // Without a host or its `getLogs` the whole chain gives undefined. A failed read is dropped,
    // and the last text stays until the next one.
    const read = () =>
      agentHost()
        ?.getLogs?.()
        .then(lines => setText(lines.join('\n')))
        .catch(() => {});
    // The interval first fires after 1.5 s, so the first read can't wait for it.
    void read();
    const timer = setInterval(read, refreshMs);
    return () => clearInterval(timer);
  }, []);
  // The newest stand at the end.
  // biome-ignore lint/correctness/useExhaustiveDependencies: after each change of the text
  useEffect(() => {
    const { current } = lines;
    if (current) current.scrollTop = current.scrollHeight;
  }, [text]);
  return (
    <section className={styles.logs} aria-label="运行日志">
      <header>
        <strong>运行日志</strong>
        <Button variant="ghost" size="sm" disabled={!text} onClick={() => copyWithToast(text, '已复制日志')}>
          复制全部
        </Button>
        <IconButton label="关闭日志面板" size="sm" onClick={onClose}>
          ✕
        </IconButton>
      </header>
      <pre ref={lines}>{text || '还没有日志'}</pre>
    </section>
  );
}
