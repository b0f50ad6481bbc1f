import { registerNodeKind } from '@/canvas/model/nodeKinds';

declare module '@/canvas/model/nodeKinds' {
  interface NodeKinds {
    koubo: unknown;
  }
}

registerNodeKind('koubo', {
  title: '口播',
  noun: '口播节点',
  isWorkbench: true,
  searchedAs: 'video',
  hidesConsole: true,
  fields: [
    'koubo',
    'kouboTitle',
    'kouboStatus',
    'kouboDoneCount',
    'kouboCoverImage',
    'kouboFinalVideo',
    'kouboRunningStage',
    'kouboRunningSince',
  ],
});
