import type { ModelRequest, OnProgress } from '../contract/generationParams';
import type { MidjourneyTaskResult } from '../providers/midjourneyProvider';
import { getProviderForModel, midjourneyProvider, tavrelProvider } from '../providers/registry';

/** Pictures and videos. A video's task is asked for by its id, which tells who made it. */
export const mediaCalls = {
  async generateImage(request: ModelRequest): Promise<string> {
    const provider = getProviderForModel(request.model, request.apiProvider);
    if (!provider.callApi) throw new Error(`${provider.name} 不支持此操作，请更换模型`);
    return provider.callApi(request);
  },
  async startGptImageBatchTask(request: ModelRequest): Promise<string[]> {
    const provider = getProviderForModel(request.model, request.apiProvider);
    if (!provider.callImageBatchApi) throw new Error('当前 provider 不支持原生批量出图');
    return provider.callImageBatchApi(request);
  },
  generateMidjourneyImageWithButtons: (request: ModelRequest): Promise<MidjourneyTaskResult> =>
    midjourneyProvider.callApiWithButtons(request),

  startTavrelVideoTask: (request: ModelRequest) => tavrelProvider.callVideo(request),
  pollResult: (taskId: string, apiKey: string, apiEndpoint?: string, onProgress?: OnProgress) =>
    tavrelProvider.pollResult(taskId, apiKey, apiEndpoint, onProgress),
};
