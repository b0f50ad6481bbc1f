import { type DragEvent, useEffect, useRef } from 'react';
import { shiftInto } from '@/canvas/view/flow/viewport/viewMath';
import { sendWindowEvent } from '@/common/windowEvents';
import { IconButton } from '@/kit/controls/IconButton';
import { coversCanvas } from '@/kit/covers/covers';
import { usePopoverStack } from '@/kit/overlays/overlayStack';
import { Tooltip } from '@/kit/overlays/Tooltip';
import styles from './rail.module.css';
import type { RailItem } from './records';
import type { RailPopovers } from './useRailPopovers';

interface RailEntryProps {
  item: RailItem;
  popovers: RailPopovers;
  /** Where its popover or tooltip stands. */
  placement: 'left' | 'right';
}

function dropTarget(onDropFile: (file: File) => void) {
  return {
    // The canvas takes every other drop in the window.
    'data-internal-drag': true,
    onDragOver: (event: DragEvent) => event.preventDefault(),
    onDrop(event: DragEvent) {
      event.preventDefault();
      const [file] = event.dataTransfer.files;
      if (file) onDropFile(file);
    },
  };
}

const edgeMargin = 8;

/** Keeps a panel beside its entry as far as the window has room for it. */
function keepInWindow(panel: HTMLElement) {
  const sizes = new ResizeObserver(() => {
    panel.style.translate = '';
    const { top, bottom } = panel.getBoundingClientRect();
    panel.style.translate = `0 ${shiftInto(top, bottom, edgeMargin, window.innerHeight - edgeMargin)}px`;
  });
  sizes.observe(panel);
  return () => sizes.disconnect();
}

export function RailEntry({ item, popovers, placement }: RailEntryProps) {
  const { id, label, icon: Icon, anchor = 'top', Panel, asksFor, onDropFile } = item;
  const onClick = asksFor ? () => sendWindowEvent(asksFor) : item.onClick;
  const trigger = useRef<HTMLButtonElement>(null);
  const panel = useRef<HTMLDivElement>(null);
  const isEntering = useRef(false);
  const [open, pinned] = [popovers.openId === id, popovers.pinnedId === id];

  function close() {
    if (panel.current?.contains(document.activeElement)) trigger.current?.focus({ preventScroll: true });
    popovers.closeAll();
  }
  usePopoverStack(open, close);
  useEffect(() => (open && panel.current ? keepInWindow(panel.current) : undefined), [open]);
  // The user works beside a pinned one.
  useEffect(() => (pinned ? coversCanvas('rail')(panel.current) : undefined), [pinned]);

  const button = {
    size: 'lg',
    label,
    children: <Icon />,
    ...(onDropFile && dropTarget(onDropFile)),
  } as const;
  if (!Panel) {
    return (
      <Tooltip content={label} placement={placement} delay={300}>
        <IconButton {...button} data-lr-id={id} onClick={onClick} />
      </Tooltip>
    );
  }

  function press() {
    if (!onClick) return popovers.togglePin(id);
    // The window that it opens would cover a pinned popover.
    popovers.closeAll();
    onClick();
  }
  return (
    <div
      className={styles.entry}
      data-lr-id={id}
      // A pointer that comes with a button held is drawing or dragging something on the canvas.
      onPointerEnter={({ buttons }) => {
        if (open) popovers.hoverOpen(id);
        else isEntering.current = buttons === 0;
      }}
      // The rail also slides below a pointer that rests, when a drawer closes.
      onPointerMove={() => {
        if (isEntering.current) popovers.hoverOpen(id);
        isEntering.current = false;
      }}
      onPointerLeave={() => {
        isEntering.current = false;
        popovers.hoverClose(id);
      }}
    >
      <IconButton
        {...button}
        ref={trigger}
        active={pinned}
        aria-haspopup
        aria-expanded={open}
        onClick={press}
      />
      {open && (
        // biome-ignore lint/a11y/noStaticElementInteractions: only watches what is dragged out of it
        <div
          ref={panel}
          className={styles.popover}
          data-placement={placement}
          data-anchor={anchor}
          data-popovers={id}
          // The dragged picture must stay in the page until it is dropped.
          onDragStart={() => pinned || popovers.togglePin(id)}
          onDragEnd={close}
        >
          <Panel pinned={pinned} onRequestClose={close} />
        </div>
      )}
    </div>
  );
}
