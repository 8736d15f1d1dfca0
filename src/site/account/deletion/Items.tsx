/** A heading over what there is to say about it. */
export function Items({
  heading,
  items,
  level: Heading = 'h2',
}: {
  heading: string;
  items: readonly string[];
  level?: 'h2' | 'h3';
}) {
  return (
    <section>
      <Heading>{heading}</Heading>
      <ul>
        {items.map((item) => (
          <li key={item}>{item}</li>
        ))}
      </ul>
    </section>
  );
}
