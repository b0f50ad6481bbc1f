import type { TransitionRef } from '../../model/selection';
import { useEditor } from './useEditor';

export function useTransitionSelection() {
  const { selection } = useEditor();
  const selectedTransition = useEditor(editor => editor.selection.getSelectedTransition());
  return {
    selectedTransition,
    selectTransition: (transition: TransitionRef) => selection.setSelectedTransition({ transition }),
    clearTransitionSelection: () => selection.clearTransitionSelection(),
    isTransitionSelected: ({ trackId, transitionId }: TransitionRef) =>
      selectedTransition?.trackId === trackId && selectedTransition.transitionId === transitionId,
  };
}
