import { Sparkles } from 'lucide-react';
import { useEffect, useEffectEvent, useId, useState } from 'react';
import { Button, type ButtonProps } from '@/kit/controls/Button';
import { Popover } from '@/kit/overlays/Popover';
import type { Placement } from '@/kit/overlays/place';
import { Select, type SelectOption } from '@/kit/overlays/Select';
import { useHoverOpenState } from '@/kit/overlays/useHoverOpenState';
import { zLayers } from '@/kit/zLayers';
import { addParloPrefix } from '@/models/text/catalogue/models';
import { PriceTag } from '../prices/view/PriceTag';
import styles from './textModelPopover.module.css';

export interface TextModelPopoverProps {
  /** The label of the button that opens the popover. */
  label: string;
  modelLabel: string;
  /** The label of the button that starts the work. */
  actionLabel: string;
  modelAriaLabel: string;
  /** `useTextModelChoice` gives these three. Nothing while none is chosen. */
  modelId: string | undefined;
  /** The text models on offer; the list may be empty. */
  options: readonly SelectOption[];
  onModelChange(modelId: string): void;
  /** Shows what the work costs with this model. */
  priceModelId?: string;
  onRun(): void;
  busy?: boolean;
  disabled?: boolean;
  variant?: ButtonProps['variant'];
  placement?: Placement;
  zIndex?: number;
}

/** Closes the popover that is open: there is one at a time. */
let closeOpenOne: (() => void) | undefined;

/** Starts a text model's work, and lets the user choose the model before. Opens under the pointer; a click keeps it open. */
export function TextModelPopover({
  label,
  modelLabel,
  actionLabel,
  modelAriaLabel,
  modelId,
  options,
  onModelChange,
  priceModelId,
  onRun,
  busy = false,
  disabled = false,
  variant = 'secondary',
  placement = 'top',
  zIndex = zLayers.POPOVER,
}: TextModelPopoverProps) {
  const [anchor, setAnchor] = useState<HTMLButtonElement | null>(null);
  const [isPinned, setIsPinned] = useState(false);
  const { open: isHovered, openNow, closeNow, triggerProps, contentProps } = useHoverOpenState();
  const group = useId();
  const isOpen = (isHovered || isPinned) && !disabled && !busy;

  function close() {
    setIsPinned(false);
    closeNow();
  }

  const closeForNext = useEffectEvent(close);
  useEffect(() => {
    if (!isOpen) return;
    const closeThis = () => closeForNext();
    closeOpenOne?.();
    closeOpenOne = closeThis;
    return () => {
      if (closeOpenOne === closeThis) closeOpenOne = undefined;
    };
  }, [isOpen]);

  function run() {
    // The popover goes away, and with it the button that has the focus.
    anchor?.closest<HTMLElement>('[role="dialog"]')?.focus();
    close();
    onRun();
  }

  return (
    <>
      <span {...triggerProps} className={styles.trigger}>
        <Button
          ref={setAnchor}
          size="sm"
          variant={variant}
          iconLeft={<Sparkles />}
          loading={busy}
          disabled={disabled}
          aria-haspopup="dialog"
          aria-expanded={isOpen}
          onClick={() => {
            openNow();
            setIsPinned(true);
          }}
        >
          {label}
        </Button>
      </span>
      <Popover
        open={isOpen}
        onClose={close}
        anchorEl={anchor}
        placement={placement}
        zIndex={zIndex}
        group={group}
      >
        <div
          role="dialog"
          aria-label={label}
          className={`cx-panel ${styles.panel}`}
          onPointerDown={() => setIsPinned(true)}
          {...contentProps}
        >
          <span className={styles.label}>{modelLabel}</span>
          {options.length > 0 ? (
            <div className={`cx-row cx-apart ${styles.model}`}>
              <Select
                aria-label={modelAriaLabel}
                value={modelId}
                options={options}
                onChange={onModelChange}
                popoverGroup={group}
              />
              {priceModelId && (
                <PriceTag
                  modelId={priceModelId}
                  altModelId={addParloPrefix(priceModelId)}
                  taskType="MULTIMODAL"
                />
              )}
            </div>
          ) : (
            <p className={styles.none}>当前没有可用的文本模型</p>
          )}
          <Button size="sm" iconLeft={<Sparkles />} disabled={!modelId} onClick={run}>
            {actionLabel}
          </Button>
        </div>
      </Popover>
    </>
  );
}
