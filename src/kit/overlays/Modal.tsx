import { X } from 'lucide-react';
import { type MouseEvent, type ReactNode, useId, useRef } from 'react';
import { createPortal } from 'react-dom';
import { IconButton } from '../controls/IconButton';
import { hasGraphicsCard } from '../graphicsCard';
import { zLayers } from '../zLayers';
import { OverlayContext, useOverlayContext } from './overlayContext';
import { useOverlayRoot } from './overlayRoot';
import { useUnsavedTexts } from './unsavedTexts';
import { useDialog } from './useDialog';
import './dialog.css';

type Piece = 'scrim' | 'panel' | 'head' | 'title' | 'close' | 'body' | 'foot';

export interface ModalProps {
  open: boolean;
  onClose: () => void;
  /** Opened over another dialog. */
  sub?: boolean;
  /** The scrim's layer; the panel stands ten above it. */
  zIndex?: number;
  /** How long it takes to leave. */
  exitMs?: number;
  /** Further class names, by which other parts of the page know the pieces. */
  classNames?: Partial<Record<Piece, string>>;
  title?: ReactNode;
  width?: number;
  height?: number;
  /** A click beside the panel closes. */
  scrimClosable?: boolean;
  /** Closing loses nothing that is written in it: its fields save by themselves, or hold a draft. */
  keepsTexts?: boolean;
  /** Selects the element inside the panel that gets the focus first. */
  initialFocus?: string;
  /** Marks the dialog as an undo domain of its own. */
  controlHistoryRoot?: boolean;
  footer?: ReactNode;
  children?: ReactNode;
}

function layersOf(sub: boolean, zIndex: number | undefined) {
  if (zIndex !== undefined) return { scrim: zIndex, panel: zIndex + 10 };
  if (sub) return { scrim: zLayers.SUB_SCRIM, panel: zLayers.SUB_MODAL };
  return { scrim: zLayers.SCRIM, panel: zLayers.MODAL };
}

/**
 * A panel over a scrim that covers the window. Its content can close it without a handler, by an element with the
 * attribute `data-gclose`.
 */
export function Modal({
  open,
  onClose,
  sub = false,
  zIndex,
  exitMs = 140,
  classNames = {},
  title,
  width,
  height,
  scrimClosable = false,
  keepsTexts = false,
  initialFocus,
  controlHistoryRoot = false,
  footer,
  children,
}: ModalProps) {
  const layers = layersOf(sub, zIndex);
  const texts = useUnsavedTexts({ isWatching: open && !keepsTexts, label: title });
  const requestClose = async () => {
    if (await texts.mayGo()) onClose();
  };
  const { phase, panelRef } = useDialog({
    kind: 'dialog',
    open,
    onClose: requestClose,
    exitMs,
    initialFocus,
  });
  const { popovers, minLayer } = useOverlayContext();
  const pressed = useRef<EventTarget>(null);
  const titleId = useId();
  const root = useOverlayRoot(phase !== 'closed');
  if (phase === 'closed') return null;

  const scrimLayer = Math.max(layers.scrim, minLayer);
  const hasTitle = Boolean(title);
  const named = (piece: Piece, name: string) => `${name} ${classNames[piece] ?? ''}`;
  const shown = (name: string) => (phase === 'open' ? `${name} show` : name);
  const closeOnClick = ({ target, currentTarget, detail }: MouseEvent) => {
    // Neither a text selection that ends beside the panel nor the second click of the double click that opened the
    // dialog is a click on the scrim.
    const isOnScrim = target === currentTarget && pressed.current === currentTarget && detail < 2;
    const mark = target instanceof Element && target.closest('[data-gclose]');
    // Clicks in a dialog that was opened from this one arrive here too.
    const isOnMark = mark && currentTarget.contains(mark);
    if ((scrimClosable && isOnScrim && !texts.hasSome()) || isOnMark) onClose();
  };
  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard has Escape and the close button.
    <div
      role="presentation"
      className={shown(named('scrim', 'cx-scrim'))}
      style={{ zIndex: scrimLayer }}
      data-sharp={!hasGraphicsCard() || undefined}
      data-control-history-root={controlHistoryRoot ? 'true' : undefined}
      data-popovers={popovers || undefined}
      onPointerDown={event => {
        pressed.current = event.target;
      }}
      onClick={closeOnClick}
      onInput={texts.notice}
    >
      <div
        ref={panelRef}
        role="dialog"
        aria-modal
        aria-labelledby={hasTitle ? titleId : undefined}
        tabIndex={-1}
        className={shown(named('panel', 'cx-modal'))}
        style={{ zIndex: layers.panel, width, height }}
      >
        <OverlayContext value={{ popovers, minLayer: scrimLayer + 20 }}>
          {hasTitle && (
            <header className={named('head', 'cx-modal-head')}>
              <h2 id={titleId} className={named('title', 'cx-modal-title')}>
                {title}
              </h2>
            </header>
          )}
          <div className={named('body', 'cx-modal-body')}>{children}</div>
          {footer && <footer className={named('foot', 'cx-modal-foot')}>{footer}</footer>}
          {hasTitle && (
            // Last, so that the focus starts in the content.
            <IconButton label="关闭" className={named('close', 'cx-modal-close')} onClick={requestClose}>
              <X size={16} />
            </IconButton>
          )}
        </OverlayContext>
      </div>
    </div>,
    root,
  );
}
