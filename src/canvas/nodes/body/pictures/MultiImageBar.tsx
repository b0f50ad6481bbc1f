/*
 * Buttons that lie over a node's picture. The bar belongs to a node with several pictures and
 * passes the clicks on to the node's actions: one takes the shown picture out, the other unfolds
 * them all. Its button is also used by the unfolded grid.
 */
import { LayoutGrid, SquareArrowOutUpRight } from 'lucide-react';
import type { MouseEvent, ReactNode } from 'react';
import { shownImageIndex, shownImageOf } from '@/canvas/model/nodeContent';
import type { NodeView } from '../../registry/records';
import styles from './pictures.module.css';

/** A small button over a picture. Its clicks reach neither the picture nor the node. */
export function PictureButton({
  title,
  onClick,
  children,
}: {
  title: string;
  onClick(): void;
  children: ReactNode;
}) {
  // Two quick clicks also fire a double click, which bubbles separately, so both events need
  // stopping.
  const stop = (event: MouseEvent) => event.stopPropagation();
  return (
    <button
      type="button"
      title={title}
      className={`nodrag ${styles.button}`}
      onDoubleClick={stop}
      onClick={event => {
        stop(event);
        onClick();
      }}
    >
      {children}
    </button>
  );
}

/**
 * Empty slots count only while `slotsPending` is set: of four slots with two filled, the label
 * says 4 then, and 2 otherwise.
 */
export function MultiImageBar({ node: { data, actions } }: { node: NodeView }) {
  return (
    <div className={styles.buttons}>
      {shownImageOf(data) && (
        <span className={styles.onHover}>
          <PictureButton
            title="提取到新节点"
            onClick={() => actions.handleExtractImage(shownImageIndex(data))}
          >
            <SquareArrowOutUpRight size={13} />
          </PictureButton>
        </span>
      )}
      <PictureButton title="展开多图" onClick={actions.handleToggleExpand}>
        <LayoutGrid size={13} />
        {data.images?.filter(image => image || data.slotsPending).length} 张
      </PictureButton>
    </div>
  );
}
