import type { ElementRef } from '../../model/elements';
import type { KeyframeRef } from '../../model/keyframes';
import {
  type MaskPointSelection,
  type SelectionKind,
  type SelectionPatch,
  type SelectionSnapshot,
  selectOnly,
  type TransitionRef,
} from '../../model/selection';
import { Notifier } from '../notifier';

const noKeyframes = { selectedKeyframes: [], keyframeSelectionAnchor: null } satisfies SelectionPatch;

/** Keyframes and mask points are selected within selected elements; a transition is selected alone. */
export class SelectionManager extends Notifier {
  private state = selectOnly([]);

  getSelectedElements(): ElementRef[] {
    return this.state.selectedElements;
  }

  getSelectedKeyframes(): KeyframeRef[] {
    return this.state.selectedKeyframes;
  }

  getKeyframeSelectionAnchor(): KeyframeRef | null {
    return this.state.keyframeSelectionAnchor;
  }

  getSelectedMaskPointSelection(): MaskPointSelection | null {
    return this.state.selectedMaskPoints;
  }

  getSelectedTransition(): TransitionRef | null {
    return this.state.selectedTransition;
  }

  getSnapshot(): SelectionSnapshot {
    return structuredClone(this.state);
  }

  /** The most specific kind, on which delete, copy and escape act. */
  getActiveSelectionKind(): SelectionKind | null {
    if (this.state.selectedMaskPoints) return 'mask-points';
    if (this.state.selectedKeyframes.length > 0) return 'keyframes';
    if (this.state.selectedTransition) return 'transition';
    return this.state.selectedElements.length > 0 ? 'elements' : null;
  }

  setSelectedElements({ elements }: { elements: readonly ElementRef[] }): void {
    this.apply(selectOnly(elements));
  }

  /** Without `anchorKeyframe` the anchor stays as long as any keyframe is selected. */
  setSelectedKeyframes({
    keyframes,
    anchorKeyframe,
  }: {
    keyframes: KeyframeRef[];
    anchorKeyframe?: KeyframeRef | null;
  }): void {
    const keptAnchor = keyframes.length > 0 ? undefined : null;
    this.apply({
      selectedKeyframes: keyframes,
      keyframeSelectionAnchor: anchorKeyframe === undefined ? keptAnchor : anchorKeyframe,
      selectedMaskPoints: null,
      selectedTransition: null,
    });
  }

  setSelectedMaskPoints({ selection }: { selection: MaskPointSelection | null }): void {
    this.apply({ ...noKeyframes, selectedMaskPoints: selection, selectedTransition: null });
  }

  setSelectedTransition({ transition }: { transition: TransitionRef | null }): void {
    this.apply({ ...selectOnly([]), selectedTransition: transition });
  }

  clearSelection(): void {
    this.apply(selectOnly([]));
  }

  clearKeyframeSelection(): void {
    this.apply(noKeyframes);
  }

  clearMaskPointSelection(): void {
    if (this.state.selectedMaskPoints) this.apply({ selectedMaskPoints: null });
  }

  clearTransitionSelection(): void {
    if (this.state.selectedTransition) this.apply({ selectedTransition: null });
  }

  /** Peels the selection from the inside out. False when nothing was selected. */
  clearMostSpecificSelection(): boolean {
    const kind = this.getActiveSelectionKind();
    if (kind === 'mask-points') this.clearMaskPointSelection();
    else if (kind === 'keyframes') this.clearKeyframeSelection();
    else if (kind === 'transition') this.clearTransitionSelection();
    else if (kind === 'elements') this.clearSelection();
    return kind !== null;
  }

  applySelectionPatch({ patch }: { patch: SelectionPatch }): SelectionSnapshot {
    this.apply(patch);
    return this.getSnapshot();
  }

  restoreSnapshot({ snapshot }: { snapshot: SelectionSnapshot }): void {
    this.apply(snapshot);
  }

  /** For an addition that comes long after its request: it mustn't take the keys from what the user works on now. */
  keepIf<Result>(isInUse: boolean, add: () => Result): Result {
    const snapshot = this.getSnapshot();
    const result = add();
    if (isInUse) this.apply(snapshot);
    return result;
  }

  private apply(patch: SelectionPatch): void {
    const given = Object.entries(structuredClone(patch)).filter(([, value]) => value !== undefined);
    this.state = { ...this.state, ...Object.fromEntries(given) };
    if (this.state.selectedMaskPoints?.pointIds.length === 0) this.state.selectedMaskPoints = null;
    this.notify();
  }
}
