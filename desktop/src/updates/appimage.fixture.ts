import { generateKeyPairSync } from 'node:crypto';
import { asAppImage, signAppImage } from '../../build/appimage.ts';
import { type Signer, signerWith } from '../../build/openpgp-signing.ts';

const trialSigner = (label: string): Signer =>
  signerWith(generateKeyPairSync('ed25519').privateKey, label);

export const MAKER = trialSigner('trial releases');
export const STRANGER = trialSigner('somebody else');

/** A small file of the form that releases have. Null as signer leaves it unsigned. */
export function appImage(version: string, signer: Signer | null = MAKER): Buffer {
  const program = Buffer.alloc(64 + 1000, `DUDAriva ${version}`);
  // An ELF file in which nothing is to be loaded.
  program.fill(0, 0, 64).write('\x7fELF\x02\x01\x01', 'latin1');
  const file = asAppImage(program, version);
  if (signer) signAppImage(file, signer);
  return file;
}
