import { type LucideIcon, X } from 'lucide-react';
import { type ReactNode, useCallback, useState } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import { isAnyModalOpen } from '@/kit/overlays/overlayStack';
import { Popover } from '@/kit/overlays/Popover';
import { ControlChip } from '../../shell/ControlChip';
import styles from './panel.module.css';
import type { PanelControl } from './useConsolePanels';

interface OptionPanelProps {
  control: PanelControl;
  icon: LucideIcon;
  buttonText: string;
  /** The button's tooltip; the panel's title when left out. */
  hint?: string;
  title: string;
  /** Something is chosen in the panel. */
  isOn: boolean;
  disabled?: boolean;
  width: number;
  align?: 'start' | 'end';
  /** A press outside leaves it open. */
  persistent?: boolean;
  headerActions?: ReactNode;
  closeLabel?: string;
  children: ReactNode;
}

/** A button of the feature row and the panel above it. */
export function OptionPanel({ control, icon: Icon, title, closeLabel = '关闭', ...props }: OptionPanelProps) {
  const [anchor, setAnchor] = useState<HTMLButtonElement | null>(null);
  // A button with the focus was pressed by key. Tab would never reach the panel from there, so the panel takes the
  // focus.
  const followKeyboard = useCallback(
    (panel: HTMLElement | null) => {
      if (document.activeElement === anchor) panel?.focus({ preventScroll: true });
    },
    [anchor],
  );
  // The page's one confirm dialog lies outside every popover, also when a panel has asked the question.
  const closeUnlessAsking = () => isAnyModalOpen() || control.onClose();

  return (
    <>
      <ControlChip
        ref={setAnchor}
        title={props.hint ?? title}
        disabled={props.disabled}
        aria-expanded={control.show}
        aria-pressed={props.isOn}
        onMouseDown={event => event.preventDefault()}
        onClick={control.show ? control.onClose : control.onOpen}
      >
        <Icon aria-hidden />
        {props.buttonText}
      </ControlChip>
      <Popover
        open={control.show}
        onClose={closeUnlessAsking}
        anchorEl={anchor}
        placement="top"
        align={props.align}
        persistent={props.persistent}
      >
        <section
          ref={followKeyboard}
          tabIndex={-1}
          aria-label={title}
          className={`cx-panel ${styles.panel}`}
          style={{ width: props.width }}
          data-control-history-root={control.controlHistoryRoot || undefined}
        >
          <header className={styles.header}>
            <h3>{title}</h3>
            {props.headerActions}
            <IconButton size="sm" label={closeLabel} title={closeLabel} onClick={control.onClose}>
              <X size={14} />
            </IconButton>
          </header>
          {props.children}
        </section>
      </Popover>
    </>
  );
}
