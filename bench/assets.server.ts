import { tmpdir } from 'node:os';
import { startServer } from '@/host/shell/server';
import { registerAssetProtocol } from '@/host/storage/assetProtocol';
import { createHostStorage } from '@/host/storage/hostStorage';

// The studio's own server with its own asset handler, open to the benchmark.
const paths = { userData: '/nowhere', install: '/nowhere', pages: tmpdir() };
const refuse = () => Promise.reject(new Error('not measured'));
const server = startServer(0, {
  access: { origin: '', secret: '', admit: () => false, refusal: () => undefined },
  bridge: { accept: () => {}, ask: refuse, stop: () => {} } as never,
  answerAsset: registerAssetProtocol(paths, createHostStorage(paths)),
  passToGateway: refuse,
  servePageFile: refuse,
});
void server.then(({ port }) => console.log(port));
