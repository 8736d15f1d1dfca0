import SignIn from '../pages/sign-in/SignIn.tsx';
import { loadedQuietly } from '../ui/loaded-later.tsx';

const LeftRecordsNote = loadedQuietly(() =>
  import('../account/deletion/LeftRecordsNote.tsx').then((module) => module.LeftRecordsNote),
);

export default function SignInScreen() {
  return <SignIn note={<LeftRecordsNote />} />;
}
