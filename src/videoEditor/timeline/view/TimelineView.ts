import { createStore } from 'zustand';
import { shallow } from 'zustand/shallow';
import { createListeners } from '@/common/listeners';
import { together } from '@/common/together';
import type { EditorCore } from '../../core/EditorCore';
import { useTimelineSettingsStore } from '../../core/stores/timelineSettingsStore';
import { DEFAULT_FPS } from '../../model/defaults';
import type { ElementRef } from '../../model/elements';
import type { FrameRate } from '../../model/frames';
import { clamp } from '../../model/numbers';
import type { MediaTime } from '../../model/time';
import { computeTracksDuration, type SceneTracks } from '../../model/tracks';
import {
  HEADER_HEIGHT,
  keepPlaces,
  layoutRows,
  type Row,
  rowAtY,
  TRACKS_TOP_OFFSET,
  tracksContentHeight,
} from './rows';
import {
  clampZoom,
  PLAYHEAD_ANCHOR_THRESHOLD,
  pixelsToTime,
  timeToPixels,
  zoomLimits,
  zoomToSliderPosition,
} from './scale';
import type { SnapPoint } from './snapping';

const SAVE_DELAY_MS = 300;
/** Counts frames too: a slow machine needs that long for a single one, and every step would draw everything. */
const ZOOM_REST = { ms: 150, frames: 3 };
/** The mounted part changes in steps of this size, so most frames of a scroll draw nothing anew. */
export const WINDOW_STEP_PX = 256;
/** Room after the last clip. */
const TAIL_SHARE_OF_VIEW = 0.75;
/** As much of a chosen clip is in view at least. */
const SEEN_PART_PX = 40;

type Point = Pick<MouseEvent, 'clientX' | 'clientY'>;
type Wheel = Pick<WheelEvent, 'deltaX' | 'deltaY' | 'shiftKey'>;

export interface PixelSpan {
  left: number;
  right: number;
}

export interface ViewState {
  zoomLevel: number;
  /** From a step of the zoom until it rests. Small blocks are only sketched meanwhile. */
  isZooming: boolean;
  minZoom: number;
  maxZoom: number;
  contentWidth: number;
  /** How far down the content reaches at least, for rows that are kept where they are seen. Anew with each edit of them. */
  reach: { bottom: number };
  /** The rows with the edits that are being previewed. */
  rows: Row[];
  /** The part of the content that is in view or near it. `top` and `bottom` count from the first row. */
  mounted: PixelSpan & { top: number; bottom: number };
  selectedIds: ReadonlySet<string>;
  selectedTrackIds: ReadonlySet<string>;
  /** Where the running gesture has snapped. */
  snapPoint: SnapPoint | null;
}

const elementIds = ({ track }: Row) => track.elements.map(({ id }) => id);

/** Zoom, scroll and rows of a timeline panel. All parts of the panel draw from its store and ask it for positions. */
export class TimelineView {
  readonly store = createStore<ViewState>(() => ({
    zoomLevel: 1,
    isZooming: false,
    ...zoomLimits({ duration: 0, viewportWidth: 0 }),
    contentWidth: 0,
    reach: { bottom: 0 },
    rows: [],
    mounted: { left: 0, right: 0, top: 0, bottom: 0 },
    selectedIds: new Set(),
    selectedTrackIds: new Set(),
    snapPoint: null,
  }));
  private readonly scrollListeners = createListeners();
  readonly onScroll = this.scrollListeners.add;

  private viewport: HTMLElement | null = null;
  /** The viewport's measures, kept so that reading them never forces a layout. */
  private readonly box = { width: 0, height: 0, scrollLeft: 0, scrollTop: 0 };
  private duration: MediaTime = 0;
  /** Where the pointer came to on the tracks. Kept while it drags. */
  private pointer?: Point;
  /** The rows before the edit that is under way, and the one that keeps its place. Others may open and close on its way. */
  private before?: { rows: Row[]; anchor?: Row };
  /** Whether rows may stand apart, as an edit has left them. */
  private hasRooms = false;
  private laidOut: { tracks?: SceneTracks; expandedElementIds?: ReadonlySet<string> } = {};
  /** An offset that waits for the content to get its new width. */
  private isScrollPending = false;
  private heldTop?: number;
  private scrollBeforeAnchoring: number | null = null;
  private saveTimer?: ReturnType<typeof setTimeout>;
  private zoomRestFrame = 0;

  constructor(readonly editor: EditorCore) {}

  get state(): ViewState {
    return this.store.getState();
  }

  get fps(): FrameRate {
    return this.editor.project.getActiveOrNull()?.settings.fps ?? DEFAULT_FPS;
  }

  get scrollLeft(): number {
    return this.box.scrollLeft;
  }

  get scrollTop(): number {
    return this.box.scrollTop;
  }

  get width(): number {
    return this.box.width;
  }

  get height(): number {
    return this.box.height;
  }

  /** Restores the project's stored view in the element that scrolls, and follows the cut until stopped. */
  attach(viewport: HTMLElement): () => void {
    const { project, timeline, scenes, selection, playback, save } = this.editor;
    const { zoomLevel, scrollLeft, playheadTime } = project.getTimelineViewState();
    this.viewport = viewport;
    Object.assign(this.box, { width: viewport.clientWidth, height: viewport.clientHeight, scrollLeft });
    this.isScrollPending = true;
    this.store.setState({ zoomLevel });
    this.followTracks();
    this.followSelection();
    playback.seek({ time: playheadTime });

    const sizes = new ResizeObserver(() => {
      Object.assign(this.box, { width: viewport.clientWidth, height: viewport.clientHeight });
      this.layOut();
    });
    sizes.observe(viewport);
    viewport.addEventListener('scroll', this.followScroll, { passive: true });
    return together(
      timeline.subscribe(this.followTracks),
      scenes.subscribe(this.followTracks),
      useTimelineSettingsStore.subscribe(this.followTracks),
      selection.subscribe(this.followSelection),
      save.beforeFlush(this.saveViewState),
      () => {
        sizes.disconnect();
        viewport.removeEventListener('scroll', this.followScroll);
        clearTimeout(this.saveTimer);
        this.endZoom();
        this.viewport = null;
      },
    );
  }

  /** Counted from the viewport's left edge. */
  viewportX(clientX: number): number {
    return clientX - (this.viewport?.getBoundingClientRect().left ?? 0);
  }

  /** Counted from time zero and from the top of the first row. */
  contentPoint({ clientX, clientY }: Point): { x: number; y: number } {
    const { left = 0, top = 0 } = this.viewport?.getBoundingClientRect() ?? {};
    return {
      x: clientX - left + this.box.scrollLeft,
      y: clientY - top + this.box.scrollTop - HEADER_HEIGHT - TRACKS_TOP_OFFSET,
    };
  }

  /** The time under the pointer, neither clamped nor put on a frame. */
  timeFromRulerX(clientX: number): MediaTime {
    return pixelsToTime(this.viewportX(clientX) + this.box.scrollLeft, this.state.zoomLevel);
  }

  scrollTo(left: number): void {
    if (!this.viewport) return;
    this.viewport.scrollLeft = left;
    this.followScroll();
  }

  /** Whether the rows stay at their height, though the browser scrolls them under a drag. */
  holdRows(isHeld: boolean): void {
    this.heldTop = isHeld ? (this.heldTop ?? this.viewport?.scrollTop) : undefined;
  }

  /** Scrolls by a wheel that turns beside the viewport, or over a cover. */
  readonly scrollByWheel = ({ deltaX, deltaY, shiftKey }: Wheel): void => {
    this.viewport?.scrollBy(shiftKey ? { left: deltaX || deltaY } : { left: deltaX, top: deltaY });
  };

  readonly setZoomLevel = (wanted: number | ((zoom: number) => number)): void => {
    const { zoomLevel: old, minZoom, maxZoom } = this.state;
    const zoom = clampZoom(typeof wanted === 'function' ? wanted(old) : wanted, minZoom, maxZoom);
    if (zoom === old) return;
    const isAnchored = (level: number) =>
      zoomToSliderPosition(level, minZoom, maxZoom) >= PLAYHEAD_ANCHOR_THRESHOLD;
    if (isAnchored(zoom)) {
      if (!isAnchored(old)) this.scrollBeforeAnchoring = this.box.scrollLeft;
      const playhead = this.editor.playback.getCurrentTime();
      this.box.scrollLeft += timeToPixels(playhead, zoom) - timeToPixels(playhead, old);
    } else {
      this.box.scrollLeft = this.scrollBeforeAnchoring ?? this.box.scrollLeft;
      this.scrollBeforeAnchoring = null;
    }
    this.isScrollPending = true;
    this.zoomUntilRest();
    this.layOut(zoom);
    this.saveSoon();
  };

  private zoomUntilRest(): void {
    const restsAt = performance.now() + ZOOM_REST.ms;
    let framesLeft = ZOOM_REST.frames;
    const wait = () => {
      if (framesLeft-- <= 0 && performance.now() >= restsAt) this.endZoom();
      else this.zoomRestFrame = requestAnimationFrame(wait);
    };
    cancelAnimationFrame(this.zoomRestFrame);
    this.store.setState({ isZooming: true });
    wait();
  }

  private endZoom(): void {
    cancelAnimationFrame(this.zoomRestFrame);
    this.store.setState({ isZooming: false });
    this.layOut();
  }

  /** Runs in the layout phase, so that no frame shows the new zoom with the old scroll. */
  applyZoomLayout(): void {
    if (!this.isScrollPending || !this.viewport) return;
    this.isScrollPending = false;
    this.viewport.scrollLeft = this.box.scrollLeft;
    this.viewport.scrollTop = this.box.scrollTop;
    // The content may end sooner.
    this.box.scrollTop = this.viewport.scrollTop;
    this.layOut();
    this.scrollListeners.call();
  }

  /**
   * An edit may open or close rows around one. That stays where it is seen, as far as all can scroll. While the user points at the
   * rows, the others in view stay as well, and leave room where one has gone. Else they close up around the shots.
   */
  private keepRows(rows: Row[], isEdited: boolean, mainId?: string): Row[] {
    const { viewport, box, state } = this;
    if (!viewport) return rows;
    if (!this.before) {
      queueMicrotask(() => (this.before = undefined));
      this.before = { rows: state.rows, anchor: this.findAnchor(viewport, mainId) };
    }
    this.hasRooms = true;
    const { anchor } = this.before;
    const { scrollTop } = viewport;
    const lowest = scrollTop + box.height - HEADER_HEIGHT - TRACKS_TOP_OFFSET;
    const isSeen = ({ top, height }: Row) => top + height + TRACKS_TOP_OFFSET > scrollTop && top <= lowest;
    // Shots that rows have pushed out at the bottom come back when those go.
    const isWhole = ({ top, height }: Row) => top + height <= lowest;
    const staying = this.before.rows.filter(
      row => isSeen(row) && (this.pointer || (row === anchor && isWhole(row))),
    );
    // Room that has been scrolled out of view isn't needed any more.
    const unseen = this.pointer ? 0 : scrollTop;
    const tops = new Map(staying.map(({ track, top }) => [track.id, top - unseen]));
    const kept = isEdited ? keepPlaces(rows, tops, anchor?.track.id) : rows;
    const now = kept.find(({ track }) => track.id === anchor?.track.id);
    const by = anchor && now ? now.top - anchor.top : 0;
    if (by !== 0 || tracksContentHeight(kept) !== tracksContentHeight(state.rows))
      this.scrollRowsTo(Math.max(0, scrollTop + by));
    return kept;
  }

  /** The row at which the user points: he goes on clicking there. From elsewhere he comes back to the shots. */
  private findAnchor(viewport: HTMLElement, mainId?: string): Row | undefined {
    const { pointer, state } = this;
    if (!pointer) return state.rows.find(({ track }) => track.id === mainId);
    // Not under the cover of a drag.
    return viewport.matches(':hover') ? rowAtY(state.rows, this.contentPoint(pointer).y)?.row : undefined;
  }

  /** Once the content is as high as its rows need. */
  private scrollRowsTo(scrollTop: number): void {
    // A row that opens while the pointer is elsewhere is shown, where all fit.
    const kept = this.pointer ? scrollTop : Math.min(scrollTop, this.viewport?.scrollTop ?? 0);
    this.box.scrollTop = scrollTop;
    this.isScrollPending = true;
    this.store.setState({ reach: { bottom: kept && kept + this.box.height } });
  }

  /** What a panel adds may open a row over or under the others, or follow the last shot, where nobody would see it. */
  private showElement({ trackId, elementId }: ElementRef): void {
    const { box, state } = this;
    const row = state.rows.find(({ track }) => track.id === trackId);
    const element = row?.track.elements.find(({ id }) => id === elementId);
    // Under the pointer only a row that opens may move the others.
    const isOpened = this.before?.rows.every(({ track }) => track.id !== trackId);
    if (!row || !element || (this.pointer && !isOpened)) return;
    // An undo selects what was selected before, and captions come many at a time: the user may be working elsewhere.
    const earlier = new Set(this.before?.rows.flatMap(elementIds));
    const added = elementIds(row).filter(id => !earlier.has(id));
    if (this.before && !shallow(added, [elementId])) return;
    const lowest = HEADER_HEIGHT + TRACKS_TOP_OFFSET + row.top + row.height - box.height;
    const scrollTop = clamp(box.scrollTop, Math.min(lowest, row.top), row.top);
    const left = timeToPixels(element.startTime, state.zoomLevel);
    const right = left + timeToPixels(element.duration, state.zoomLevel);
    const seen = Math.min(right, box.scrollLeft + box.width) - Math.max(left, box.scrollLeft);
    const isSeen = seen >= Math.min(right - left, SEEN_PART_PX);
    const scrollLeft = isSeen
      ? box.scrollLeft
      : clamp(box.scrollLeft, Math.min(right - box.width, left), left);
    if (scrollTop === box.scrollTop && scrollLeft === box.scrollLeft) return;
    box.scrollLeft = scrollLeft;
    this.scrollRowsTo(scrollTop);
  }

  readonly notePointer = ({ clientX, clientY }: Point): void => {
    this.pointer = { clientX, clientY };
  };

  /**
   * Once the pointer has left, the rows close up around the shots, and a cut that has become shorter may grow. A drag covers the page,
   * and has left if it ends elsewhere.
   */
  readonly settle = ({ buttons, clientX, clientY }: Pick<MouseEvent, 'buttons' | keyof Point>): void => {
    if (buttons !== 0 || this.viewport?.contains(document.elementFromPoint(clientX, clientY))) return;
    this.pointer = undefined;
    this.laidOut = {};
    this.followTracks();
  };

  /** The shots stay until the user scrolls the rows: before that, his next click or drop would meet another one. */
  private closeRooms(): void {
    if (!this.hasRooms) return;
    this.store.setState({ reach: { bottom: 0 } });
    // With the same tracks it is no edit, at which the rows would keep their places.
    this.laidOut = { tracks: this.laidOut.tracks };
    this.followTracks();
    this.hasRooms = false;
  }

  /** Rows that are all in view don't scroll, and would never close up. */
  readonly followWheel = ({ deltaX, deltaY, shiftKey }: Wheel): void => {
    if (!shiftKey && Math.abs(deltaY) > Math.abs(deltaX)) this.closeRooms();
  };

  /** Null when nothing snapped, and at the end of the gesture. */
  readonly showSnapPoint = (snapPoint: SnapPoint | null): void => {
    if (!shallow(snapPoint, this.state.snapPoint)) this.store.setState({ snapPoint });
  };

  readonly saveViewState = (): void => {
    clearTimeout(this.saveTimer);
    const { project, playback } = this.editor;
    const { zoomLevel } = this.state;
    const viewState = { zoomLevel, scrollLeft: this.box.scrollLeft, playheadTime: playback.getCurrentTime() };
    if (!shallow(viewState, project.getTimelineViewState())) project.setTimelineViewState({ viewState });
  };

  private saveSoon(): void {
    clearTimeout(this.saveTimer);
    this.saveTimer = setTimeout(this.saveViewState, SAVE_DELAY_MS);
  }

  private readonly followScroll = (): void => {
    if (!this.viewport || this.isScrollPending) return;
    if (this.heldTop !== undefined) this.viewport.scrollTop = this.heldTop;
    const { scrollLeft, scrollTop } = this.viewport;
    if (Math.abs(scrollLeft - this.box.scrollLeft) < 1 && scrollTop === this.box.scrollTop) return;
    const isUpOrDown = scrollTop !== this.box.scrollTop;
    Object.assign(this.box, { scrollLeft, scrollTop });
    if (isUpOrDown) this.closeRooms();
    this.layOut();
    this.scrollListeners.call();
    this.saveSoon();
  };

  private readonly followTracks = (): void => {
    const { timeline } = this.editor;
    const tracks = timeline.getShownTracks();
    const { expandedElementIds } = useTimelineSettingsStore.getState();
    if (!shallow(this.laidOut, { tracks, expandedElementIds })) {
      // Else keyframe lanes were folded or unfolded.
      const isEdited = tracks !== this.laidOut.tracks;
      this.laidOut = { tracks, expandedElementIds };
      // Content that shrank under a trim would scroll away under the pointer.
      this.duration = Math.max(timeline.getTotalDuration(), tracks ? computeTracksDuration(tracks) : 0);
      const rows = tracks ? layoutRows(tracks, expandedElementIds) : [];
      this.store.setState({ rows: this.keepRows(rows, isEdited, tracks?.main.id) });
    }
    this.layOut();
  };

  private readonly followSelection = (): void => {
    const selected = this.editor.selection.getSelectedElements();
    const [chosen, ...others] = selected;
    if (chosen && others.length === 0 && !this.state.selectedIds.has(chosen.elementId))
      this.showElement(chosen);
    this.store.setState({
      selectedIds: new Set(selected.map(({ elementId }) => elementId)),
      selectedTrackIds: new Set(selected.map(({ trackId }) => trackId)),
    });
  };

  private layOut(wantedZoom = this.state.zoomLevel): void {
    const { box, duration, state } = this;
    const limits = zoomLimits({ duration, viewportWidth: box.width });
    // A cut that has become shorter would grow under the pointer, and the next click would meet another clip.
    if (this.pointer) limits.minZoom = Math.min(limits.minZoom, state.minZoom);
    const zoomLevel = clampZoom(wantedZoom, limits.minZoom, limits.maxZoom);
    const contentWidth = Math.max(
      box.width,
      Math.ceil(timeToPixels(duration, zoomLevel) + box.width * TAIL_SHARE_OF_VIEW),
    );
    box.scrollLeft = clamp(box.scrollLeft, 0, contentWidth - box.width);
    // Each step of a zoom draws all that is mounted anew: only what is in view.
    const step = state.isZooming ? 1 : WINDOW_STEP_PX;
    const before = (px: number) => (Math.floor(px / step) - 1) * step;
    const after = (px: number) => (Math.ceil(px / step) + 1) * step;
    const near = {
      left: before(box.scrollLeft),
      right: after(box.scrollLeft + box.width),
      top: before(box.scrollTop),
      bottom: after(box.scrollTop + box.height - step),
    };
    const mounted = shallow(near, state.mounted) ? state.mounted : near;
    const next = { ...state, ...limits, zoomLevel, contentWidth, mounted };
    if (!shallow(next, state)) this.store.setState(next);
  }
}
