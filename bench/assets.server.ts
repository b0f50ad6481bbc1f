import { tmpdir } from 'node:os';
import { listen } from '@/host/shell/server/server';
import { registerAssetProtocol } from '@/host/storage/assetProtocol';
import { createHostStorage } from '@/host/storage/hostStorage';

// The studio's own server with its own asset handler, open to the benchmark.
const paths = { userData: '/nowhere', install: '/nowhere', pages: tmpdir() };
const refuse = () => Promise.reject(new Error('not measured'));
const server = await listen(0);
server.serve({
  access: {
    origin: '',
    secret: '',
    address: '',
    isForeign: () => false,
    refusal: () => undefined,
    admit: () => false,
  },
  bridge: { accept: () => {}, ask: refuse, stop: () => {} } as never,
  answerAsset: registerAssetProtocol(paths, createHostStorage(paths)),
  gatewayRoad: { prefix: '', accept: () => false },
  agentRoad: { origin: '', leadTo() {}, accept: () => false, acceptSocket: () => false },
  answerPicture: async () => false,
  admitWindow: refuse,
  servePageFile: refuse,
});
console.log(server.port);
