import { ofKind } from '../../references/selection/kinds';
import { useReferences } from '../../references/store';
import { useConsole } from '../../store';
import { updateConfig } from '../modelState';
import { SunoParamsBar } from './SunoParamsBar';

export function ConsoleSunoBar() {
  const modelId = useConsole(state => state.modelId);
  const config = useConsole(state => state.config);
  const selectedAudioCount = useReferences(({ statusBarItems }) => ofKind(statusBarItems, 'audio').length);
  return (
    <SunoParamsBar
      modelId={modelId}
      config={config}
      selectedAudioCount={selectedAudioCount}
      setConfig={updateConfig}
    />
  );
}
