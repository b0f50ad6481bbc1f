import type { ReactNode } from 'react';
import { sendWindowEvent } from '@/common/windowEvents';
import { RemoveButton } from '@/console/references/strip/RemoveButton';
import thumbs from '@/console/references/strip/thumb.module.css';
import { Tooltip } from '@/kit/overlays/Tooltip';
import styles from './card.module.css';

interface CardThumbProps {
  name: string;
  /** The node that the thumbnail shows. */
  nodeId?: string;
  badge?: ReactNode;
  /** Content to show under the pointer, in place of the title. */
  peek?: ReactNode;
  /** Whether the run won't send this reference. */
  isIgnored?: boolean;
  onClick?(): void;
  removeTitle?: string;
  onRemove?(): void;
  children: ReactNode;
}

export function CardThumb({
  name,
  nodeId,
  badge,
  peek,
  isIgnored,
  onClick,
  onRemove,
  children,
  ...props
}: CardThumbProps) {
  const { removeTitle = '断开该参考连接线' } = props;
  const title = `${name}${nodeId ? '（点击定位到该节点）' : ''}`;
  return (
    <li className={thumbs.cell}>
      <Tooltip delay={300} content={peek}>
        <button
          type="button"
          className={`${thumbs.thumb} ${isIgnored ? styles.ignored : ''}`}
          aria-label={title}
          title={peek ? undefined : title}
          data-focus-node-id={nodeId}
          onClick={onClick ?? (() => nodeId && sendWindowEvent('orvex_focus_node', { nodeId }))}
        >
          {children}
          {badge && <span className={thumbs.number}>{badge}</span>}
          {isIgnored && <span className={thumbs.mark}>忽略</span>}
        </button>
      </Tooltip>
      {onRemove && <RemoveButton title={removeTitle} label={removeTitle} onRemove={onRemove} />}
    </li>
  );
}
