import { CircleHelp, Eraser, Redo2, Undo2 } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useState } from 'react';
import { useStore } from 'zustand';
import { formatLetterChord } from '@/canvas/view/commands/keys/chords';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { isComposingKey } from '@/kit/keys';
import { Tooltip } from '@/kit/overlays/Tooltip';
import type { EditorSession } from '../editorSession';
import styles from './editor.module.css';

interface FileNameProps {
  name: string;
  /** Takes a typed name and answers it as it was accepted. */
  onCommit(name: string): string;
  session: EditorSession | undefined;
}

export function FileName({ name, onCommit, session }: FileNameProps) {
  const [typed, setTyped] = useState(name);
  function commit() {
    const next = typed.trim();
    setTyped(next && next !== name ? onCommit(next) : name);
  }
  function press(event: KeyboardEvent<HTMLInputElement>) {
    if (isComposingKey(event) || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    event.stopPropagation();
    event.currentTarget.blur();
  }
  return (
    <span className="cx-row">
      <input
        aria-label="文件名"
        className={styles.fileName}
        value={typed}
        onChange={({ target }) => setTyped(target.value)}
        onKeyDown={press}
        onBlur={commit}
      />
      {session && <SourceSize session={session} />}
    </span>
  );
}

function SourceSize({ session }: { session: EditorSession }) {
  const { width, height } = useStore(session.state, state => state.sourceSize);
  return (
    <span className={styles.size}>
      {width}×{height}
    </span>
  );
}

interface ActionProps {
  label: string;
  tip?: string;
  disabled?: boolean;
  onClick(): void;
  children: ReactNode;
}

function Action({ label, tip = label, ...button }: ActionProps) {
  return (
    <Tooltip content={tip} placement="bottom">
      <IconButton label={label} {...button} />
    </Tooltip>
  );
}

interface EditorTopBarProps {
  session: EditorSession;
  isSaving: boolean;
  onHelp(): void;
  onSave(): void;
}

/** The editor's top bar: undo and redo, zoom, saving and closing. */
export function EditorTopBar({ session, isSaving, onHelp, onSave }: EditorTopBarProps) {
  const { step, steps, isEdited, zoomMode, zoom, busy } = useStore(session.state);
  return (
    <div className={styles.actions}>
      <Action
        label="撤销 ⌘Z"
        tip={`撤销 ${formatLetterChord('Z')}`}
        disabled={step <= 0}
        onClick={() => session.handleHistory('undo')}
      >
        <Undo2 />
      </Action>
      <Action
        label="重做 ⌘⇧Z"
        tip={`重做 ${formatLetterChord('Z', true)}`}
        disabled={step >= steps - 1}
        onClick={() => session.handleHistory('redo')}
      >
        <Redo2 />
      </Action>
      <Action
        label="清空全部编辑"
        tip="清空全部编辑，回到原图"
        disabled={!isEdited}
        onClick={() => void session.clear()}
      >
        <Eraser />
      </Action>
      <SegmentedControl
        size="sm"
        aria-label="显示大小"
        value={zoomMode}
        options={[
          { value: 'fit', label: '适应' },
          { value: 'x2', label: '2×' },
        ]}
        onChange={session.setZoomMode}
      />
      <span className={styles.zoom}>{Math.round(zoom * 100)}%</span>
      <Action label="快捷键帮助" onClick={onHelp}>
        <CircleHelp />
      </Action>
      <Button size="sm" loading={isSaving} disabled={Boolean(busy)} onClick={onSave}>
        导入画布
      </Button>
    </div>
  );
}
