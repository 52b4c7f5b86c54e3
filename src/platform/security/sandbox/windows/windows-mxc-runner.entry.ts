// The trusted middle process between the host and a Windows container. It never enters the container itself.
import { verifyMxcAsset } from './asset.ts';
import { superviseContainer } from './supervise.ts';

const [binary, requestFile] = process.argv.slice(2);

// The host verified the executable once, perhaps long ago. A failure here is thrown, which also exits with 1.
if (process.platform !== 'win32' || !requestFile || binary !== verifyMxcAsset()) process.exit(1);
superviseContainer(binary, requestFile);
