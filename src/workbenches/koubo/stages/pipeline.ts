import { changeWorkbench, findNodeWork, startNodeWork } from '@/projects/nodeWork';
import { changedKoubo, kouboFields, readKoubo, withStage } from '../model/state';
import type { KouboStageName } from '../records';
import { kouboWork } from '../work';
import { runKouboAvatarStage } from './avatar/avatarStage';
import { runKouboCoverStage } from './coverStage';
import { runKouboFinalStage } from './finalStage';
import { type KouboRun, stoppedText } from './runner';
import { type KouboScriptRequest, runKouboScriptStage } from './scriptStage';
import { runKouboSubtitleStage } from './subtitleStage';
import { runKouboVoiceStage } from './voiceStage';

/** Runs a stage of whatever production the run belongs to. Never fails: the stage says how it went. */
export function runStage(stage: KouboStageName, run: KouboRun, request?: KouboScriptRequest): Promise<void> {
  switch (stage) {
    case 'script':
      return runKouboScriptStage(run, request);
    case 'voice':
      return runKouboVoiceStage(run);
    case 'avatar':
      return runKouboAvatarStage(run);
    case 'subtitle':
      return runKouboSubtitleStage(run);
    case 'final':
      return runKouboFinalStage(run);
    case 'cover':
      return runKouboCoverStage(run);
  }
}

/** Starts a stage of a node, which goes on whatever happens to the window. One that is running stays as it is. */
export function startKouboStage(
  nodeId: string,
  stage: KouboStageName,
  { request, isResumed }: { request?: KouboScriptRequest; isResumed?: boolean } = {},
): void {
  const place = { nodeId, part: stage };
  if (findNodeWork(kouboWork, place)) return;
  startNodeWork(kouboWork, place, async ({ land, signal, whenPresent, projectId }) => {
    const data = await whenPresent();
    const run = { place: { projectId, id: nodeId }, state: readKoubo(data), isResumed, signal, land };
    await runStage(stage, run, request);
  });
}

/** Ends a run, also one that only waits for its account. What it has ordered is remembered, for the next one. */
export function cancelKouboStage(nodeId: string, stage: KouboStageName): void {
  const work = findNodeWork(kouboWork, { nodeId, part: stage });
  if (work) {
    work.stop();
    return;
  }
  changeWorkbench(nodeId, data => {
    const state = readKoubo(data);
    if (state.stages[stage].status !== 'running') return undefined;
    const ended = { status: 'error', error: stoppedText, updatedAt: Date.now() } as const;
    return { ...kouboFields(changedKoubo(state, { stages: withStage(state.stages, stage, ended) })) };
  });
}
