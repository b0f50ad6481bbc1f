import { type KeyboardEvent, useRef, useState } from 'react';
import { useOpenNode } from '@/canvas/model/hooks';
import { maxNameLength } from '@/canvas/model/mentions/assetName';
import { isContent } from '@/canvas/model/records';
import { toast } from '@/kit/dialogs/toast';
import { isComposingKey } from '@/kit/keys';
import { renameNode } from '@/projects/nodePatches';
import { validateRename, videoDisplayName } from '../logic/naming';
import styles from './editor.module.css';

export function useFilmName(nodeId: string, videoUrl: string): string {
  const node = useOpenNode(nodeId);
  const { name, autoName, fileName } = node && isContent(node) ? node.data : {};
  return videoDisplayName([name, autoName, fileName], videoUrl);
}

/** The film's name, which a click lets the user change. */
export function FilmName({ nodeId, videoUrl }: { nodeId: string; videoUrl: string }) {
  const shown = useFilmName(nodeId, videoUrl);
  const [isEditing, setEditing] = useState(false);
  // A field that is taken off the page loses its focus too.
  const isClosed = useRef(false);

  function close() {
    isClosed.current = true;
    setEditing(false);
  }

  function commit(input: string) {
    if (isClosed.current) return;
    close();
    const rename = validateRename(input, shown);
    if ('error' in rename) toast.warning(rename.error);
    else if (rename.changed) renameNode(nodeId, rename.name);
  }

  function onKeyDown(event: KeyboardEvent<HTMLInputElement>) {
    event.stopPropagation();
    if (isComposingKey(event)) return;
    if (event.key === 'Enter') commit(event.currentTarget.value);
    else if (event.key === 'Escape') close();
  }

  if (isEditing)
    return (
      <input
        ref={input => input?.select()}
        className={styles.name}
        aria-label="视频名称"
        maxLength={maxNameLength}
        defaultValue={shown}
        onKeyDown={onKeyDown}
        onBlur={({ currentTarget }) => commit(currentTarget.value)}
      />
    );
  return (
    <button
      type="button"
      className={styles.name}
      title="点击重命名"
      onClick={() => {
        isClosed.current = false;
        setEditing(true);
      }}
    >
      {shown}
    </button>
  );
}
