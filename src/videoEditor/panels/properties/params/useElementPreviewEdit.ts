import { useRef } from 'react';
import type { EditorCore } from '../../../core/EditorCore';
import { useEditor } from '../../../core/hooks/useEditor';
import type { ElementPatch, ElementRef, TimelineElement } from '../../../model/elements';
import { findElement } from '../../../model/tracks';

/** The props of a tab's sections: the element as it is displayed. */
export interface ElementProps<Element extends TimelineElement = TimelineElement> {
  element: Element;
  trackId: string;
}

/** The element with whatever a running gesture previews. */
export function displayedElement(editor: EditorCore, ref: ElementRef): TimelineElement | undefined {
  const tracks = editor.timeline.getShownTracks();
  return tracks && findElement(tracks, ref);
}

/** The element without what is only previewed. */
export function useCommittedElement<Element extends TimelineElement>({
  element,
  trackId,
}: ElementProps<Element>): Element {
  const committed = useEditor(({ timeline }) => timeline.getElementByRef({ trackId, elementId: element.id }));
  return (committed as Element | undefined) ?? element;
}

/** An edit that shows at once in every view, and becomes one step of the history when it is committed. */
export function useElementPreviewEdit<Element extends TimelineElement>({
  trackId,
  elementId,
  fallback,
}: ElementRef & { fallback: Element }) {
  const editor = useEditor();
  const displayed = useEditor(core => displayedElement(core, { trackId, elementId }));
  const hasPreview = useRef(false);

  /** A field that has previewed nothing leaves alone what a drag in the picture is previewing. */
  const ending = (end: () => void) => () => {
    if (!hasPreview.current) return;
    hasPreview.current = false;
    end();
  };

  return {
    renderElement: (displayed as Element | undefined) ?? fallback,
    /** Each field replaces the element's whole. */
    previewUpdates(updates: ElementPatch) {
      hasPreview.current = true;
      editor.timeline.previewElements({ updates: [{ trackId, elementId, updates }] });
    },
    commit: ending(() => editor.timeline.commitPreview()),
    discard: ending(() => editor.timeline.discardPreview()),
  };
}
