import { usePageMeta } from '../ui/use-page-meta.ts';
import { LegendSection } from './legend/LegendSection.tsx';
import styles from './MirlCharts.module.css';
import { SafetyNoticeSection } from './SafetySection.tsx';

/** What the charts of the application are, and how to read them. */
export default function MirlChartsPage() {
  usePageMeta({
    path: '/navigational-charts',
    title: 'The charts | ZAVO',
    description:
      'The official NOAA electronic navigational charts of US waters, drawn as vector data rather than scanned pictures, with a legend for every symbol the chart can draw.',
  });
  return (
    <>
      <header className={styles.head}>
        <p>Step one — what you are looking at</p>
        <h1>The charts underneath</h1>
        <p>
          DUDAriva renders the official electronic navigational charts that NOAA issues for US
          waters: not a redrawn approximation, and not a photograph of a paper chart. Source,
          edition and update number travel with every feature.
        </p>
      </header>
      <LegendSection />
      <SafetyNoticeSection>
        A legend explains what a symbol means, but not what the water is doing, and neither does
        DUDAriva. Where the chart has no data the answer is uncharted, never clear.
      </SafetyNoticeSection>
    </>
  );
}
