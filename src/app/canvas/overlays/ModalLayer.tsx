import { Suspense, useEffect, useLayoutEffect } from 'react';
import { TextEditor } from '@/canvas/nodes/text/TextBody';
import { together } from '@/common/together';
import { whenIdle } from '@/common/whenIdle';
import { LateNothing } from '@/kit/late/LateFailure';
import { latePart } from '@/kit/late/latePart';
import { LibraryFailure } from '@/library/LibraryFailure';
import { OverlayHost } from '@/workbenches/frame/hostedOverlay';
import { NodeCard } from '@/workbenches/nodeCard/entry';
import { startPages } from '@/workbenches/startPages';
import { overlayList } from './overlayList';

const LibraryLayer = latePart(
  async () => (await import('@/library/LibraryLayer')).LibraryLayer,
  LibraryFailure,
);
const BlackScreenDebugOverlay = latePart(
  async () => (await import('./BlackScreenDebugOverlay')).BlackScreenDebugOverlay,
  LateNothing,
);

const isDebugging = () => new URLSearchParams(location.search).get('debug') === 'true';

/** While the page has nothing to do: first what a new node is typed into. What fails is asked for again on use. */
const warmUp = () =>
  whenIdle(() => {
    void Promise.allSettled([NodeCard, TextEditor, ...overlayList].map(part => part.load()));
    // What keeps the work when two devices have changed it. A page that was published meanwhile no longer has this one's.
    void import('@/projects/transfer/saveCanvasAsNewProject').catch(() => {});
  }, 5000);

function takeRequests(): () => void {
  return together(...overlayList.map(overlay => overlay.listen()));
}

/** The one place where editors, tools and dialogs above the canvas are mounted. */
export function ModalLayer() {
  useEffect(warmUp, []);
  // Where the home couldn't load them.
  useEffect(startPages, []);
  // Before the editor draws: it shows only the controls whose requests are heard.
  useLayoutEffect(takeRequests, []);
  return (
    <>
      {overlayList.map((overlay, place) => (
        <OverlayHost key={place} overlay={overlay} />
      ))}
      <Suspense>
        <LibraryLayer />
      </Suspense>
      <Suspense>{isDebugging() && <BlackScreenDebugOverlay />}</Suspense>
    </>
  );
}
