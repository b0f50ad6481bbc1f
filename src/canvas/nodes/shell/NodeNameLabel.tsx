import { AudioLines, Image, SquareDashed, Type, Video } from 'lucide-react';
import { type KeyboardEvent, useRef } from 'react';
import { maxNameLength, validateAssetName } from '@/canvas/model/mentions/assetName';
import { getNodeMediaKind } from '@/canvas/model/nodeMedia';
import type { CanvasNodeData } from '@/canvas/model/records';
import { toast } from '@/kit/dialogs/toast';
import { keepInside } from '@/kit/keepInside';
import { isComposingKey, takeFocus } from '@/kit/keys';
import { renameNode } from '@/projects/nodePatches';
import { isGridOpen } from '../body/bodyRules';
import styles from './label.module.css';
import { endRenaming, nodeNames, startRenaming, useRenaming } from './nodeName';

const contentKinds = {
  image: { Icon: Image, label: '图片' },
  video: { Icon: Video, label: '视频' },
  audio: { Icon: AudioLines, label: '音频' },
  text: { Icon: Type, label: '文本' },
  empty: { Icon: SquareDashed, label: '' },
};

const classifyNodeContent = (data: CanvasNodeData) =>
  getNodeMediaKind(data) ?? (data.mode === 'TEXT' ? 'text' : 'empty');

interface NodeNameLabelProps {
  nodeId: string;
  data: CanvasNodeData;
  aspectRatio?: string;
}

/** The line over a node: its name, which a click lets the user change, and what else tells it from its neighbours. */
export function NodeNameLabel({ nodeId, data, aspectRatio }: NodeNameLabelProps) {
  const editing = useRenaming(renaming => renaming.nodeId === nodeId);
  const { Icon, label } = contentKinds[classifyNodeContent(data)];
  const { stored, shown } = nodeNames(data);
  return (
    <header className={styles.label} data-opened={isGridOpen(data) || undefined}>
      <div className={styles.head}>
        <Icon size={13} aria-hidden />
        {editing ? (
          <NameField nodeId={nodeId} stored={stored} />
        ) : (
          <button
            type="button"
            className={`nodrag nopan ${styles.name}`}
            data-unnamed={!stored || undefined}
            title={`${label && `${label} · `}${shown}${stored ? '（点击重命名）' : '（点击命名）'}`}
            onDoubleClick={keepInside}
            onClick={({ ctrlKey, metaKey, shiftKey }) => {
              // With these, a click selects several nodes.
              if (!ctrlKey && !metaKey && !shiftKey) startRenaming(nodeId);
            }}
          >
            {shown}
          </button>
        )}
        {(data.duplicateOf || data.copyOf) && <span className={styles.badge}>副本</span>}
      </div>
      {aspectRatio && <span className={styles.ratio}>{aspectRatio}</span>}
    </header>
  );
}

function NameField({ nodeId, stored }: { nodeId: string; stored: string }) {
  // A field that is taken off the page loses its focus too.
  const isClosed = useRef(false);

  function close() {
    isClosed.current = true;
    endRenaming();
  }

  /** A refused name can be changed, unless the user has turned to something else. */
  function commit(input: HTMLInputElement, isLeft = false) {
    if (isClosed.current) return;
    // A name that wasn't typed may hold signs that would be taken out of it here.
    if (input.value === stored) return close();
    const verdict = validateAssetName(input.value);
    if (!verdict.ok) {
      toast.warning(verdict.error);
      return isLeft && close();
    }
    close();
    if (verdict.name !== stored) renameNode(nodeId, verdict.name);
  }

  function onKeyDown(event: KeyboardEvent<HTMLInputElement>) {
    keepInside(event);
    if (isComposingKey(event)) return;
    if (event.key === 'Enter') commit(event.currentTarget);
    else if (event.key === 'Escape') close();
  }

  return (
    <input
      ref={takeFocus}
      className={`nodrag nopan ${styles.field}`}
      aria-label="节点名称"
      placeholder="输入节点名称"
      maxLength={maxNameLength}
      defaultValue={stored}
      onClick={keepInside}
      onDoubleClick={keepInside}
      onKeyDown={onKeyDown}
      onBlur={event => commit(event.currentTarget, true)}
    />
  );
}
