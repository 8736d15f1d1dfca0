import { positionOf } from '../../lib/geodesy.ts';
import { screenView } from '../../lib/map/screen-view.ts';
import { useChartScreen } from '../chart-frame/chart-screen.ts';
import { chromeSpace } from '../chart-frame/chrome-space.ts';
import { ContextMenu } from '../chart-frame/context-menu/ContextMenu.tsx';
import { DropMark } from '../chart-frame/context-menu/DropMark.tsx';
import { useChartContextMenu } from '../chart-frame/context-menu/use-chart-context-menu.tsx';
import { hostWords } from '../device/host-words.ts';
import { MenuHeaderSummary } from '../inspect/MenuHeaderSummary.tsx';
import { menuHeaderText, pickMenuHeaderSection } from '../inspect/menu-header.ts';
import { useChartInspect } from '../inspect/use-chart-inspect.ts';
import { useInspectGesture } from '../inspect/use-inspect-gesture.ts';
import { useMeasureMenu } from '../measure/use-measure-menu.ts';
import { GO_TO_POINT_COPY } from '../navigation/navigate-words.ts';
import { useNavigator } from '../navigation/use-navigator.ts';
import { useSavedItems } from '../routes/saved-items-context.tsx';

/** The menu of a point on the chart: what is there, and what can be done with it. */
export function PointMenu() {
  const { map } = useChartScreen();
  const { dropMark } = useSavedItems();
  const { decodeAt, inspectAt, units } = useChartInspect();
  const navigator = useNavigator();
  const menu = useChartContextMenu({
    resolve(at) {
      const report = decodeAt(at);
      if (!report) return null;
      const { lat, lon } = report;
      const section = pickMenuHeaderSection(report);
      if (!section) return { lat, lon, header: null, label: null };
      const header = <MenuHeaderSummary section={section} units={units} />;
      return { lat, lon, header, label: menuHeaderText(section, units) };
    },
    onInspect(point, target) {
      const now = map && target && screenView(map).point(positionOf(target));
      inspectAt(now ?? point);
    },
    async onDropWaypoint(lat, lon) {
      const answer = await dropMark(lat, lon);
      if (answer.ok) return answer;
      const isNoPlace = answer.rejection === 'bad-position';
      const couldNotStore = `${hostWords.ThisHost} may be out of room`;
      return { ok: false, rejection: isNoPlace ? 'It is no place on the chart' : couldNotStore };
    },
    goTo: {
      onGoTo: (latitude, longitude) => navigator.goToPoint({ latitude, longitude }),
      copy: GO_TO_POINT_COPY,
    },
    measureReserve() {
      const { bottomChromeHeight: bottom, controlsWidth: right } = chromeSpace.get();
      return { bottom, right };
    },
    extraItems: useMeasureMenu(),
  });
  useInspectGesture(map, menu.openAt);
  const { api, items, label, header, footer, reserve, drop, announcement } = menu;
  return (
    <>
      <ContextMenu
        api={api}
        items={items}
        label={label}
        header={header}
        footer={footer}
        reserve={reserve}
      />
      <DropMark drop={drop} announcement={announcement} />
    </>
  );
}
