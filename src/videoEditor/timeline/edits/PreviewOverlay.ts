import type { ElementPatch, ElementRef } from '../../model/elements';
import { mapTrackElements, mapTracks, type SceneTracks } from '../../model/tracks';

export interface PreviewPatch extends ElementRef {
  /** Each field replaces the element's whole: to change one param, pass them all. */
  updates: ElementPatch;
}

/** The changes that a live gesture shows on top of the committed tracks, by element id. */
export class PreviewOverlay {
  private readonly patches = new Map<string, ElementPatch>();
  /** Views compare by identity, so the same tracks under the same patches give the same result. */
  private applied?: { tracks: SceneTracks; result: SceneTracks };

  isEmpty(): boolean {
    return this.patches.size === 0;
  }

  /** False when every value was there already. */
  merge(patches: readonly PreviewPatch[]): boolean {
    let hasChanged = false;
    for (const { elementId, updates } of patches) {
      const entry: Record<string, unknown> = this.patches.get(elementId) ?? {};
      if (Object.entries(updates).every(([key, value]) => key in entry && Object.is(entry[key], value)))
        continue;
      this.patches.set(elementId, { ...entry, ...updates });
      hasChanged = true;
    }
    if (hasChanged) this.applied = undefined;
    return hasChanged;
  }

  /** False when there was nothing to drop. */
  drop(isDropped: (elementId: string) => boolean = () => true): boolean {
    const dropped = [...this.patches.keys()].filter(isDropped);
    for (const elementId of dropped) this.patches.delete(elementId);
    if (dropped.length > 0) this.applied = undefined;
    return dropped.length > 0;
  }

  apply(tracks: SceneTracks): SceneTracks {
    if (this.isEmpty()) return tracks;
    if (this.applied?.tracks !== tracks) {
      const result = mapTracks(tracks, track =>
        mapTrackElements(track, element =>
          this.patches.has(element.id) ? { ...element, ...this.patches.get(element.id) } : element,
        ),
      );
      this.applied = { tracks, result };
    }
    return this.applied.result;
  }
}
