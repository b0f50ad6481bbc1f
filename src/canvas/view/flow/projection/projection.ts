import type { Node } from '@xyflow/react';
import { encloses, grown } from '@/canvas/model/boxes';
import type { DocumentStore } from '@/canvas/model/documentStore';
import type { Box } from '@/canvas/model/geometry';
import { keepList } from '@/canvas/model/lists';
import { openDocument } from '@/canvas/model/openDocument';
import { overlaps } from '@/canvas/model/placement/boxSearch';
import type { Point } from '@/canvas/model/records';
import { createListeners } from '@/common/listeners';
import { together } from '@/common/together';
import { selectDeferredNodes } from '../loading/selectDeferredNodes';
import { startStagedHydration } from '../loading/stagedHydration';
import { type EdgeEmphasis, type FlowEdge, toFlowEdge, toFlowNode } from './flowItems';
import { createLayout, hasSameLayout, type Link, type Placed } from './layout';
import { type Excerpt, excerptOf, withAncestors } from './nearView';

/** A drag that is under way. The document hears of it at the drop. */
export interface DragFrame {
  /** The nodes that are dragged themselves … */
  rootIds: ReadonlySet<string>;
  /** … and those with all that they carry. */
  movingIds: ReadonlySet<string>;
  offset: Point;
}

/** The nodes and connections that the node-graph kit gets. */
export interface Projected {
  nodes: Node[];
  edges: FlowEdge[];
  /** Too many nodes are in view: they are painted as one picture, and the kit gets only those in use. */
  isOverview: boolean;
  hydrating: boolean;
  stagedCount: number;
}

/** Nodes in view. The overview ends at fewer than it begins, so that it doesn't flicker at the border. */
const crowd = { enter: 240, exit: 190 };
/** Nearer than this, nodes are worked on, however many lie on a heap. */
const largestOverviewZoom = 0.3;
/** How far beyond the view the kit's nodes reach, as a share of its size. */
const reach = 0.35;
const mostSelectedKept = 24;
const mostLitEdges = 48;

const touchesSelection = ({ source, target }: Link) => Boolean(source.node.selected || target.node.selected);

/**
 * Stands between the document and the node-graph kit, whose every frame costs as much as it has nodes. The kit gets the
 * frames of the nodes near the view, and new lists only when one of those changes.
 */
export function createProjection(document: Pick<DocumentStore, 'nodes' | 'connections' | 'subscribe'>) {
  const listeners = createListeners();
  let [laidNodes, laidConnections] = [document.nodes, document.connections];
  let layout = createLayout(laidNodes, laidConnections);
  let selectedIds: string[] = [];
  let linkedEmphasis: EdgeEmphasis = 'lit';
  let view: Box | undefined;
  let zoom = 1;
  let excerpt: Excerpt & { area?: Box; dragOffset?: Point } = { placed: [], links: [] };
  let drag: DragFrame | undefined;
  let heldId: string | undefined;
  let hydration = startStagedHydration([], publish);
  let projected: Projected = { nodes: [], edges: [], isOverview: false, hydrating: false, stagedCount: 0 };
  let isOverview = false;

  function boxOf({ id, box }: Placed): Box {
    return drag?.movingIds.has(id) ? { ...box, x: box.x + drag.offset.x, y: box.y + drag.offset.y } : box;
  }

  function lay() {
    [laidNodes, laidConnections] = [document.nodes, document.connections];
    layout = createLayout(laidNodes, laidConnections);
    selectedIds = layout.placed.filter(({ node }) => node.selected).map(({ id }) => id);
    const isCapped = selectedIds.length > 0 && layout.links.filter(touchesSelection).length > mostLitEdges;
    linkedEmphasis = isCapped ? 'linked' : 'lit';
  }

  function isCrowded(area: Box): boolean {
    if (zoom > largestOverviewZoom) return false;
    let room = isOverview ? crowd.exit : crowd.enter;
    return layout.placed.some(item => overlaps(boxOf(item), area) && --room < 0);
  }

  function cut() {
    if (!view) return;
    isOverview = isCrowded(view);
    const atHand = [
      ...(selectedIds.length <= mostSelectedKept ? selectedIds : []),
      ...(heldId ? [heldId] : []),
    ];
    const area = grown(view, reach);
    excerpt = isOverview
      ? { placed: withAncestors(layout, atHand), links: [] }
      : { ...excerptOf(layout, area, boxOf, atHand), area, dragOffset: drag?.offset };
    publish();
  }

  /** Whether the excerpt still holds all that is in view, also of what was dragged since, and not far more. */
  function covers(seen: Box): boolean {
    const { area, dragOffset = { x: 0, y: 0 } } = excerpt;
    if (!area || !encloses(area, seen) || area.width > seen.width * 3) return false;
    const { x, y } = drag?.offset ?? dragOffset;
    return encloses(area, { ...seen, x: seen.x - x + dragOffset.x, y: seen.y - y + dragOffset.y });
  }

  function publish() {
    const { waiting, plannedCount } = hydration;
    const earlier = new Map(projected.nodes.map(node => [node.id, node]));
    const nodes = excerpt.placed
      .filter(({ id, ancestorIds }) => !waiting.has(id) && !ancestorIds.some(group => waiting.has(group)))
      .map(item => {
        const dragged = drag?.rootIds.has(item.id) ? drag.offset : undefined;
        return toFlowNode(item, dragged, earlier.get(item.id));
      });
    const edges = excerpt.links
      .filter(({ source, target }) => !waiting.has(source.id) && !waiting.has(target.id))
      .map(link => toFlowEdge(link, touchesSelection(link) ? linkedEmphasis : 'none'));
    projected = {
      nodes: keepList(projected.nodes, nodes),
      edges: keepList(projected.edges, edges),
      isOverview,
      hydrating: waiting.size > 0,
      stagedCount: plannedCount,
    };
    listeners.call();
  }

  function followDocument() {
    if (document.connections === laidConnections && hasSameLayout(laidNodes, document.nodes)) {
      laidNodes = document.nodes;
      return;
    }
    lay();
    cut();
  }

  return {
    /** Hears when anything stands elsewhere than before, or the kit gets something else. */
    subscribe: listeners.add,
    getSnapshot: () => projected,
    layout: () => layout,
    /** Where a node is seen, also in the middle of a drag. */
    boxOf,

    /** Follows the document, beginning with the nodes in the middle of the given view. Answers how to stop. */
    start(firstView: Box, firstZoom: number): () => void {
      [view, zoom] = [firstView, firstZoom];
      lay();
      const plan = isCrowded(view) ? null : selectDeferredNodes(layout.placed, view);
      hydration = startStagedHydration(plan ?? [], publish);
      cut();
      return together(
        document.subscribe('nodes', followDocument),
        document.subscribe('connections', followDocument),
        hydration.stop,
        () => {
          view = drag = heldId = undefined;
          layout = createLayout([], []);
          excerpt = { placed: [], links: [] };
          isOverview = false;
        },
      );
    },

    lookAt(nextView: Box, nextZoom: number) {
      [view, zoom] = [nextView, nextZoom];
      if (isCrowded(view) !== isOverview || !(isOverview || covers(view))) cut();
    },

    /** Shows a drag; without a frame, the document again. */
    applyFrame(frame: DragFrame | undefined) {
      drag = frame;
      if (frame && view && (isOverview || covers(view))) publish();
      else cut();
    },

    /** The node that the hand is at stays with the kit, wherever the view goes. */
    hold(nodeId: string | undefined) {
      if (nodeId === heldId) return;
      heldId = nodeId;
      if (isOverview) cut();
    },

    /** A node that is asked for doesn't wait for its turn. */
    release(nodeId: string) {
      hydration.release([nodeId, ...(layout.byId.get(nodeId)?.ancestorIds ?? [])]);
    },
  };
}

export const projection = createProjection(openDocument);
