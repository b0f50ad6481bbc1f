import { AudioLines, FilePlus2 } from 'lucide-react';
import { Spinner } from '@/kit/status/Loading';
import type { WorkbenchBridge } from '../../bridge/bridgeClient';
import { CreateCaptionsPanel } from './CreateCaptionsPanel';
import styles from './captions.module.css';
import { useCaptionTasks } from './captionTasks';
import { TranscribePanel } from './TranscribePanel';

const ways = [
  { task: 'create', name: '新建字幕', label: '新建', Icon: FilePlus2 },
  { task: 'recognize', name: '智能识别', label: '识别', Icon: AudioLines },
] as const;

export function CaptionsPanel({ bridge }: { bridge?: WorkbenchBridge }) {
  const tasks = useCaptionTasks();
  return (
    <div className={styles.tab}>
      <div className={styles.sides}>
        <nav aria-label="字幕来源" className={styles.rail}>
          {ways.map(({ task, name, label, Icon }) => (
            <button
              key={task}
              type="button"
              aria-label={name}
              aria-pressed={task === tasks.shown}
              onClick={() => useCaptionTasks.setState({ shown: task })}
            >
              {tasks[task].step ? <Spinner size={16} /> : <Icon size={16} aria-hidden />}
              {label}
            </button>
          ))}
        </nav>
        {tasks.shown === 'create' ? <CreateCaptionsPanel /> : <TranscribePanel bridge={bridge} />}
      </div>
    </div>
  );
}
