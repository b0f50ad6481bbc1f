import { Pencil } from 'lucide-react';
import { useState } from 'react';
import { TextField } from '@/kit/controls/TextField';
import { isComposingKey } from '@/kit/keys';
import { untitledComic } from '../project/comicProject';
import { useComic, useComicWorkbench } from './comicState';
import styles from './editor.module.css';
import { renameComic } from './projectEdits';

/** The comic's title; a click lets the user change it. */
export function ComicTitle() {
  const { nodeId } = useComicWorkbench();
  const title = useComic(({ meta }) => meta.title);
  const [typed, setTyped] = useState<string>();

  function commit() {
    if (typed !== undefined) renameComic(nodeId, typed);
    setTyped(undefined);
  }

  if (typed === undefined) {
    return (
      <button type="button" className={styles.title} title="修改标题" onClick={() => setTyped(title)}>
        <span>{title || untitledComic}</span>
        <Pencil size={12} aria-hidden />
      </button>
    );
  }
  return (
    <TextField
      className={styles.titleField}
      aria-label="漫画标题"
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
