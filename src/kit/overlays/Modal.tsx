import { zLayers } from '../zLayers';
import { DialogFrame, type DialogFrameProps } from './DialogFrame';

export interface ModalProps
  extends Pick<
    DialogFrameProps,
    | 'open'
    | 'onClose'
    | 'title'
    | 'width'
    | 'footer'
    | 'scrimClosable'
    | 'initialFocus'
    | 'controlHistoryRoot'
    | 'children'
  > {
  /** Opened over another dialog. */
  sub?: boolean;
  /** The scrim's layer; the panel stands ten above it. */
  zIndex?: number;
}

export function Modal({ sub = false, zIndex, ...dialog }: ModalProps) {
  return <DialogFrame {...dialog} {...layersOf(sub, zIndex)} exitMs={140} />;
}

function layersOf(sub: boolean, zIndex: number | undefined) {
  if (zIndex !== undefined) return { scrimLayer: zIndex, panelLayer: zIndex + 10 };
  if (sub) return { scrimLayer: zLayers.SUB_SCRIM, panelLayer: zLayers.SUB_MODAL };
  return { scrimLayer: zLayers.SCRIM, panelLayer: zLayers.MODAL };
}
