import { Pencil } from 'lucide-react';
import { useState } from 'react';
import { TextField } from '@/kit/controls/TextField';
import { isComposingKey } from '@/kit/keys';
import { kouboTitle, untitledKoubo } from '../model/state';
import { patchKoubo, useKoubo, useKouboNode } from './kouboState';
import styles from './workbench.module.css';

/** The film's name; a click lets the user change it. */
export function KouboTitle() {
  const nodeId = useKouboNode();
  const shown = useKoubo(kouboTitle) || untitledKoubo;
  const own = useKoubo(({ title }) => title);
  const [typed, setTyped] = useState<string>();

  function commit() {
    const title = typed?.trim();
    if (title !== undefined) patchKoubo(nodeId, state => (state.title === title ? undefined : { title }));
    setTyped(undefined);
  }

  if (typed === undefined) {
    return (
      <button
        type="button"
        className={styles.title}
        title="点击重命名项目"
        aria-label={`项目名：${shown}，点击重命名`}
        onClick={() => setTyped(own)}
      >
        <span>{shown}</span>
        <Pencil size={12} aria-hidden />
      </button>
    );
  }
  return (
    <TextField
      className={styles.titleField}
      aria-label="项目名"
      placeholder="为该口播项目命名"
      autoFocus
      value={typed}
      onChange={setTyped}
      onBlur={commit}
      onKeyDown={event => {
        if (isComposingKey(event)) return;
        if (event.key === 'Enter') commit();
        if (event.key !== 'Escape') return;
        // The workbench would close.
        event.stopPropagation();
        setTyped(undefined);
      }}
    />
  );
}
