import { type KeyboardEvent, useState } from 'react';
import { maxNameLength, validateAssetName } from '@/canvas/model/mentions/assetName';
import { toast } from '@/kit/dialogs/toast';
import { isComposingKey } from '@/kit/keys';
import { renameNode } from '@/projects/nodePatches';
import styles from './thumb.module.css';

const takeFocus = (input: HTMLInputElement | null) => input?.select();

/** The name by which the prompt mentions a reference. A click makes it a field. */
export function NodeNameField({ nodeId, name }: { nodeId: string; name: string }) {
  const [draft, setDraft] = useState<string | null>(null);
  if (draft === null) {
    const shown = name || '未命名';
    return (
      <button
        type="button"
        className={styles.name}
        title={`${shown}（点击改名）`}
        onClick={() => setDraft(name)}
      >
        {shown}
      </button>
    );
  }

  const commit = () => {
    if (draft === name) return setDraft(null);
    const verdict = validateAssetName(draft);
    if (!verdict.ok) return toast.warning(verdict.error);
    setDraft(null);
    if (verdict.name === name) return;
    renameNode(nodeId, verdict.name);
    if (!verdict.name) toast.info('名称已清空，显示为「未命名」');
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (isComposingKey(event)) return;
    if (event.key === 'Enter') commit();
    if (event.key === 'Escape') setDraft(null);
  };
  return (
    <input
      ref={takeFocus}
      className={styles.name}
      value={draft}
      maxLength={maxNameLength}
      placeholder="输入节点名称"
      aria-label="节点名称"
      onChange={event => setDraft(event.target.value)}
      onKeyDown={onKeyDown}
      onBlur={commit}
    />
  );
}
