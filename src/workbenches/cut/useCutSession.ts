/*
 * Connects the mounted editor frame to the project that is open, and tells the workbench whether
 * the editor has started. The selected media are gathered once, at the first render, and wait
 * there until the frame connects; the theme is sent then and again at each change. A new frame
 * ends the running session and starts another.
 */
import { useEffect, useRef, useState } from 'react';
import { openDocument } from '@/canvas/model/openDocument';
import { selectedMedia } from '@/canvas/view/flow/selecting/selectionSummary';
import { themeStore } from '@/kit/theme/themeStore';
import { currentProject } from '@/projects/open/openProject';
import { type FrameSession, startFrameSession } from './bridge/frameSession';
import { hostThemeTokens } from './bridge/hostTheme';
import { listCanvasMediaItems, toHostItem } from './services/canvasMedia';
import { cutEditorHostServices } from './services/hostServices';
import { isFinishedCut } from './services/placeCutNode';

const startLimitMs = 20_000;

function mediaToImport() {
  if (isFinishedCut(openDocument.selectedNodeIds)) return [];
  // The list is made from the whole canvas before it is narrowed, so a medium keeps the name, with
  // any number for a repeated one, that it has among all the others.
  const chosen = new Set(selectedMedia().map(({ id }) => id));
  return listCanvasMediaItems(openDocument.nodes)
    .filter(({ nodeId }) => chosen.has(nodeId))
    .map(toHostItem);
}

/** Serves the frame for as long as it is mounted. The media that were selected at opening go into the cut. */
export function useCutSession(frame: HTMLIFrameElement | null) {
  const [status, setStatus] = useState<'starting' | 'connected' | 'failed'>('starting');
  const [toImport] = useState(mediaToImport);
  const session = useRef<FrameSession>(undefined);

  useEffect(() => {
    const project = currentProject();
    if (!frame || !project) return;
    setStatus('starting');
    // Only the status changes here. The session goes on, and an editor that connects after the 20
    // s still turns it to connected.
    const timer = setTimeout(() => setStatus('failed'), startLimitMs);
    const sendTheme = () => started.send('theme.change', hostThemeTokens());
    const started = startFrameSession({
      frame,
      // The id stays that of the project at the start, while the name is read at each call and so
      // follows a renaming.
      project: () => ({ id: project.id, name: (currentProject() ?? project).name }),
      services: cutEditorHostServices(project.id),
      onConnect() {
        clearTimeout(timer);
        setStatus('connected');
        sendTheme();
        // Taken out, so that a reload doesn't bring them again.
        if (toImport.length > 0) started.send('canvas.import', { items: toImport.splice(0) });
        frame.focus();
      },
    });
    session.current = started;
    const stopFollowingTheme = themeStore.subscribe(sendTheme);
    return () => {
      clearTimeout(timer);
      stopFollowingTheme();
      started.end();
    };
  }, [frame, toImport]);

  return { status, session };
}
