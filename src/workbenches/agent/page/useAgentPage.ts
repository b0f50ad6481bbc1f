import { useEffect, useEffectEvent, useState } from 'react';
import { useFeatureTutorials } from '@/account/tutorials/useFeatureTutorials';
import type { AgentPageMessage, QelHostAction } from '@/common/agent/page';
import { together } from '@/common/together';
import {
  isQelCanvasRemoteEnabled,
  isQelCanvasUserAllowed,
  setQelCanvasUserAllowed,
  subscribeQelCanvasAllowed,
} from '@/generation/commands/canvasPermission';
import { getCurrentConfigs, subscribeConfigs } from '@/platform/features/currentConfigs';
import { type PageSession, startPageSession } from './pageSession';
import { allowCanvas, claimCanvas, focusNode, openOutsideLink } from './requests';
import { agentTheme, watchTheme } from './theme';

/** Entries that the agent's page offers only where the back end has switched them on. */
const entryFlagKeys = [
  'qel.pluginInstaller.enabled',
  'qel.recommendedPlugins.enabled',
  'qel.pluginManager.enabled',
  'qel.builtinPlugins.enabled',
  'qel.pluginMarket.enabled',
  'qel.webSearch.enabled',
] as const;

const entryFlags = () =>
  Object.fromEntries(entryFlagKeys.map(key => [key, getCurrentConfigs()[key] === true]));

const canvasAccess = () => ({ remote: isQelCanvasRemoteEnabled(), user: isQelCanvasUserAllowed() });

/** As if it had been pressed beside the frame: the studio asks what would be lost. */
const pressReload = () =>
  document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'F5', bubbles: true, cancelable: true }));

const startLimitMs = 20_000;

/** Each message has the whole present value, so one that says nothing new does no harm. */
function tellNews({ send }: PageSession): () => void {
  const sendAccess = () => send('tq:canvas-access', canvasAccess());
  const sendConfigs = () => {
    sendAccess();
    send('tq:entry-flags', entryFlags());
  };
  return together(
    subscribeQelCanvasAllowed(sendAccess),
    subscribeConfigs(sendConfigs),
    watchTheme(() => send('tq:theme', agentTheme())),
  );
}

interface AgentPageOptions {
  frame: HTMLIFrameElement | null;
  url: string;
  /** The actions of the workspace's own controls. */
  actions: Partial<Record<QelHostAction, () => void>>;
}

/** Connects the agent's page with the studio, for as long as its frame is mounted. */
export function useAgentPage({ frame, url, actions }: AgentPageOptions) {
  const [isTakenOver, setTakenOver] = useState(false);
  const [isOverdue, setOverdue] = useState(false);
  const [isSilent, setSilent] = useState(false);
  const [session, setSession] = useState<PageSession>();
  const [areTutorialsOpen, setTutorialsOpen] = useState(false);
  const tutorials = useFeatureTutorials('qel');
  const hasTutorials = tutorials.length > 0;

  const receive = useEffectEvent(({ channel, args: [value] }: AgentPageMessage) => {
    if (channel === 'tq:frame-ready') setTakenOver(true);
    if (channel === 'tq:focus') claimCanvas();
    if (channel === 'tq:host-focus-node') focusNode(value);
    if (channel === 'tq:open-link') openOutsideLink(value, frame);
    if (channel !== 'tq:host-action' || typeof value !== 'string') return;
    if (value === 'canvas-allow') void allowCanvas(frame);
    else if (value === 'canvas-deny') setQelCanvasUserAllowed(false);
    else if (value === 'reload') pressReload();
    else if (value === 'open-tutorials') setTutorialsOpen(hasTutorials);
    else if (Object.hasOwn(actions, value)) actions[value as QelHostAction]?.();
  });
  const greet = useEffectEvent((started: PageSession) => {
    started.send('tq:theme', agentTheme());
    started.send('tq:canvas-access', canvasAccess());
    started.send('tq:feature-tutorials', { available: hasTutorials });
    started.send('tq:entry-flags', entryFlags());
  });
  const loseSidebar = useEffectEvent(() => actions['sidebar-close']?.());

  useEffect(() => {
    if (!frame) return;
    const begin = () => {
      setTakenOver(false);
      setOverdue(false);
      loseSidebar();
    };
    begin();
    setSilent(false);
    const started = startPageSession({
      frame,
      origin: new URL(url).origin,
      onMessage: receive,
      onSilence: setSilent,
      onConnect() {
        begin();
        greet(started);
      },
    });
    setSession(started);
    const stopNews = tellNews(started);
    return () => {
      stopNews();
      started.end();
      loseSidebar();
    };
  }, [frame, url]);

  useEffect(() => {
    if (!frame || isTakenOver) return;
    const timer = setTimeout(() => setOverdue(true), startLimitMs);
    return () => clearTimeout(timer);
  }, [frame, isTakenOver]);

  useEffect(
    () => session?.send('tq:feature-tutorials', { available: hasTutorials }),
    [session, hasTutorials],
  );

  const isLost = isSilent || (isOverdue && !isTakenOver);
  return {
    status: isLost ? ('lost' as const) : isTakenOver ? ('ready' as const) : ('starting' as const),
    tutorials,
    areTutorialsOpen,
    closeTutorials: () => setTutorialsOpen(false),
  };
}
