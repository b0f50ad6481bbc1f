import { productBase } from '../../contract/endpoints';
import { stripTaskScope } from '../../contract/taskIds';
import type { VideoAdapter } from '../../contract/videoAdapter';
import { withHostedImages } from '../hostReferences';
import { pollArkTask } from '../seedance/arkTask';
import { buildDoubaoSeedanceBody } from '../seedance/doubaoBody';
import { submitVideo } from '../submitVideo';
import { doubaoSeedanceModels } from '../upstreamModels';

const scope = 'doubao';
const tasksUrl = (endpoint?: string) => `${productBase(endpoint)}/volc/v1/contents/generations/tasks`;

/** The older Seedance models, on the Ark route that the product's gateway relays. */
export const doubaoSeedance: VideoAdapter = {
  modelIds: doubaoSeedanceModels,
  taskScopes: [scope],
  async callApi(request) {
    // Building the body first reports missing references before anything is uploaded.
    buildDoubaoSeedanceBody(request);
    return submitVideo(request, {
      url: tasksUrl(request.apiEndpoint),
      body: buildDoubaoSeedanceBody(await withHostedImages(request)),
      scope,
      idPaths: ['id', 'task_id'],
      noTaskText: '豆包视频接口未返回任务 ID',
    });
  },
  pollResult: (taskId, apiKey, endpoint, onProgress) =>
    pollArkTask(tasksUrl(endpoint), stripTaskScope(taskId), apiKey, onProgress),
};
