import { useMemo } from 'react';
import { type ElementRef, sameElementRef } from '../../model/elements';
import type { EditorCore } from '../EditorCore';
import type { SelectionManager } from '../managers/SelectionManager';
import { useEditor } from './useEditor';

/** The actions read the selection when they are called, so a gesture that began some renders ago can keep them. */
function elementSelectionActions(selection: SelectionManager) {
  const select = (elements: readonly ElementRef[]) => selection.setSelectedElements({ elements });
  const others = (refs: readonly ElementRef[]) =>
    selection.getSelectedElements().filter(selected => !refs.some(ref => sameElementRef(ref, selected)));
  const isElementSelected = (ref: ElementRef) =>
    selection.getSelectedElements().some(selected => sameElementRef(ref, selected));
  const toggleElementSelection = (ref: ElementRef) =>
    select(isElementSelected(ref) ? others([ref]) : [...selection.getSelectedElements(), ref]);

  return {
    isElementSelected,
    toggleElementSelection,
    selectElement: (ref: ElementRef) => select([ref]),
    setElementSelection: ({ elements }: { elements: readonly ElementRef[] }) => select(elements),
    mergeElementsIntoSelection: ({ elements }: { elements: readonly ElementRef[] }) =>
      select([...others(elements), ...elements]),
    addElementToSelection(ref: ElementRef) {
      if (!isElementSelected(ref)) toggleElementSelection(ref);
    },
    removeElementFromSelection: (ref: ElementRef) => select(others([ref])),
    clearElementSelection: () => selection.clearSelection(),
    handleElementClick: ({ isMultiKey, ...ref }: ElementRef & { isMultiKey: boolean }) =>
      isMultiKey ? toggleElementSelection(ref) : select([ref]),
  };
}

const selectedElementsOf = (editor: EditorCore) => editor.selection.getSelectedElements();

export function useElementSelection() {
  const { selection } = useEditor();
  const selectedElements = useEditor(selectedElementsOf);
  const actions = useMemo(() => elementSelectionActions(selection), [selection]);
  return useMemo(() => ({ selectedElements, ...actions }), [selectedElements, actions]);
}
