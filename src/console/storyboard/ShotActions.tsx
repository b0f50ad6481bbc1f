import { takesStoryboard } from '@/generation/rules/modelParams';
import { MODEL_CONFIGS } from '@/models/definitions/modelConfigs';
import { CameraMovementDesigner } from '../movement/CameraMovementDesigner';
import { setPrompt } from '../prompt/controller';
import { useReferences } from '../references/store';
import { useConsole } from '../store';
import { StoryboardEditor } from './StoryboardEditor';
import { refuseMoreWords } from './sentShots';

function ConsoleMovement() {
  return (
    <CameraMovementDesigner
      controlHistoryRoot
      refusal={useConsole(refuseMoreWords)}
      prompt={useConsole(state => state.prompt)}
      onPromptSync={setPrompt}
    />
  );
}

function ConsoleStoryboard() {
  return (
    <StoryboardEditor
      visible
      shots={useConsole(state => state.omniStoryboardShots)}
      supportedDurations={useConsole(state => MODEL_CONFIGS[state.modelId]?.supportedDurations)}
      mentionableAssets={useReferences(references => references.mentionPickerAssets)}
      canvasMentionItems={useReferences(references => references.canvasMentionItems)}
      onChange={omniStoryboardShots => useConsole.setState({ omniStoryboardShots })}
      onDurationSync={duration => useConsole.setState(({ config }) => ({ config: { ...config, duration } }))}
      onPromptSync={setPrompt}
    />
  );
}

/** The console's chips for the camera of a video: its movement, and its shots where the model takes several. */
export function ShotActions() {
  const isVideo = useConsole(state => state.mode === 'VIDEO' && state.taskType !== 'LIP_SYNC');
  const takesShots = useConsole(state => takesStoryboard(state.modelId));
  if (!isVideo) return null;
  return (
    <>
      <ConsoleMovement />
      {takesShots && <ConsoleStoryboard />}
    </>
  );
}
