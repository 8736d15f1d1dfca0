import { DrawerAccountSection, DrawerMenu } from '../menu/MenuDrawer.tsx';
import { menuStatuses } from '../menu/menu-statuses.ts';
import { MENU_COPY } from '../menu/menu-words.ts';
import { SidePanel } from '../panels/SidePanel.tsx';
import { useChartScreen } from './chart-screen.ts';
import type { SoundingsUnit } from './chart-state.ts';

/** The side panels, each with what fills it. */
export function Panels(_chart: { office?: string; band?: string; soundings?: SoundingsUnit }) {
  const { panels, goToPage } = useChartScreen();
  const closeMenu = () => panels.closeThis('menu');
  return (
    <SidePanel
      open={panels.isOpen('menu')}
      title={MENU_COPY.title}
      side="leading"
      trapFocus
      onRequestClose={closeMenu}
      footer={
        <DrawerAccountSection onRequestClose={closeMenu} onAccount={() => goToPage('/account')} />
      }
    >
      <DrawerMenu
        onRequestClose={closeMenu}
        weatherVisible={false}
        statuses={menuStatuses({
          recorder: null,
          marks: null,
          routes: null,
          warnings: null,
          conditions: null,
          activeBoatName: null,
        })}
        actions={{}}
      />
    </SidePanel>
  );
}
