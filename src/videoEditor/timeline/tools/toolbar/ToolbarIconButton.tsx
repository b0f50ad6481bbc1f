import type { LucideIcon } from 'lucide-react';
import type { ReactNode, Ref } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import { Tooltip } from '@/kit/overlays/Tooltip';
import styles from './toolbar.module.css';

const TOOLTIP_DELAY_MS = 200;

interface ToolbarIconButtonProps {
  icon: LucideIcon;
  tooltip: string;
  /** Shown in the tooltip when its name doesn't say enough. */
  hint?: ReactNode;
  disabled?: boolean;
  /** Given for a button that is on or off. */
  isActive?: boolean;
  onClick?: () => void;
  ref?: Ref<HTMLButtonElement>;
}

export function ToolbarIconButton({
  icon: Icon,
  tooltip,
  hint = tooltip,
  isActive,
  ...button
}: ToolbarIconButtonProps) {
  return (
    <Tooltip content={hint} delay={TOOLTIP_DELAY_MS}>
      {/* A disabled button hears of no pointer, and its tooltip may say why it is. */}
      <span className={styles.button}>
        <IconButton {...button} label={tooltip} active={isActive} aria-pressed={isActive}>
          <Icon />
        </IconButton>
      </span>
    </Tooltip>
  );
}

export const ToolbarSeparator = () => <span className={styles.separator} />;
