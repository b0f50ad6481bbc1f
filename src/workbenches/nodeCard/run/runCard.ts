import { useAuthState } from '@/account/authState';
import { askToLogIn } from '@/account/login/askToLogIn';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { noChoices } from '@/console/options/records';
import { findSlashCommand, useConsoleOptionSources } from '@/console/options/sources/optionSources';
import { pendingFavoritesRefusal } from '@/console/options/sources/staleChoices';
import { regenerate } from '@/generation/launch/regenerate/regenerate';
import { toast } from '@/kit/dialogs/toast';
import { registerInteraction } from '../state/actions';
import type { Card } from '../state/card';
import { connect, endPicking } from '../state/references';
import { describeRefusal } from './checks';
import { buildCardRequest, decorationsOf } from './request';

/** Checks the card and runs its node. Answers whether a run has started; if not, the user has been told why. */
export async function runCard(card: Card): Promise<boolean> {
  if (isCanvasReadonly()) return false;
  registerInteraction();
  const [state, sources] = [card.store.getState(), useConsoleOptionSources.getState()];
  const functionPrompt = findSlashCommand(state.activeQuickFunctionId)?.prompt;
  const refusal =
    describeRefusal(state) ??
    pendingFavoritesRefusal({ ...noChoices, ...decorationsOf(state, functionPrompt) }, sources);
  const isLoggedIn = useAuthState.getState().isAuthenticated;
  if (refusal) toast.warning(refusal);
  else if (!isLoggedIn) void askToLogIn('请先登录后再生成');
  const { model, focusCrops } = state;
  if (refusal || !isLoggedIn || !model) return false;

  card.commitPrompt();
  const { nodeId } = card;
  const prompts = sources.mergedPrompts;
  const request = buildCardRequest({
    nodeId,
    data: card.data(),
    card: state,
    model,
    prompts,
    functionPrompt,
  });
  // The recipe reaches the node only with the run: a node that is still busy keeps the one that it runs with.
  if (!(await regenerate(request)).started) return false;
  endPicking(card);
  if (request.runInPlace) {
    for (const { sourceNodeId } of focusCrops)
      if (sourceNodeId && sourceNodeId !== nodeId) connect(card, sourceNodeId);
  }
  return true;
}
