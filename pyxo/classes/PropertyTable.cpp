/*
 * Reads, writes, hashes and converts the properties of an operation as a `PropertyTable` describes
 * them, so that one set of functions serves different operation classes. The properties are an
 * untyped block of memory: a table entry gives the offset of a field, and its attribute class or
 * property kind does the typed work. Fields come in three groups, which are attributes, segment
 * sizes and other properties. Bytecode has no names, so `readProperties` and `writeProperties`
 * must visit the groups and their fields in the same order. The functions that take a pointer to
 * the table accept null, which stands for a class without described properties.
 */
#include "pyxo/classes/PropertyTable.h"

#include "pyxo/bytecode/DialectBytecodeReader.h"
#include "pyxo/bytecode/DialectBytecodeWriter.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/ir/PropertyConversion.h"
#include "pyxo/ir/Traits.h"

namespace pyxo {

using dosk::failure;
using dosk::LogicalResult;
using dosk::StringRef;
using dosk::success;

namespace {

/// The name of segment sizes in dictionaries, and their name in older files.
struct SizesName {
  // `current` is used for output and in messages, while `older` is merely accepted when a name is
  // looked up.
  StringRef current, older;
  bool matches(StringRef name) const { return name == current || name == older; }
};
constexpr SizesName operandSizesName = {OpTrait::operandSizesName, "operand_segment_sizes"};
constexpr SizesName resultSizesName = {OpTrait::resultSizesName, "result_segment_sizes"};

// Offsets count bytes from the start of the properties, hence the cast to `char`.
void *fieldOf(void *properties, uint32_t offset) { return static_cast<char *>(properties) + offset; }
const void *fieldOf(const void *properties, uint32_t offset) {
  return static_cast<const char *>(properties) + offset;
}

Attribute getAttribute(const AttributeField &field, const void *properties) {
  return field.attributeClass->get(fieldOf(properties, field.offset));
}

LogicalResult reportNoDictionary(EmitErrorFn emitError) {
  return emitOptionalError(emitError, "expected DictionaryAttr to set properties");
}

/// Adds "for `NAME`: " in front of the errors of a conversion.
template <class Convert>
LogicalResult convertNamed(StringRef name, EmitErrorFn emitError, const Convert &convert) {
  // Without an error function the conversion must stay silent. It gets an empty function too,
  // because a wrapper would look like a real one and then call the empty `emitError`.
  if (!emitError)
    return convert(EmitErrorFn());
  auto emitNamed = [&] { return emitError() << "for `" << name << "`: "; };
  return convert(emitNamed);
}

LogicalResult setAttribute(const AttributeField &field, void *properties, Attribute value,
                           EmitErrorFn emitError) {
  // `set` overwrites the field with null before it reports that the value has the wrong class. The
  // old value is kept so that a failed conversion leaves the field as it was.
  Attribute previous = getAttribute(field, properties);
  if (field.attributeClass->set(fieldOf(properties, field.offset), value))
    return success();
  field.attributeClass->set(fieldOf(properties, field.offset), previous);
  return emitOptionalError(emitError, "Invalid attribute `", field.name, "` in property conversion: ", value);
}

LogicalResult setProperty(const PropertyField &field, void *properties, Attribute value,
                          EmitErrorFn emitError) {
  return convertNamed(field.name, emitError, [&](EmitErrorFn emitNamed) {
    return field.kind->fromAttribute(fieldOf(properties, field.offset), value, emitNamed);
  });
}

LogicalResult setSizes(const SegmentSizes &sizes, const SizesName &name, void *properties,
                       DictionaryAttr dictionary, EmitErrorFn emitError) {
  // A count of zero means that the class has no such sizes.
  if (!sizes.count)
    return success();
  // If the dictionary has both names, the current one wins. If it has neither, the stored sizes
  // stay as they are and this isn't an error.
  Attribute value = dictionary.get(name.current);
  if (!value)
    value = dictionary.get(name.older);
  if (!value)
    return success();
  return convertNamed(name.current, emitError, [&](EmitErrorFn emitNamed) {
    return convertFromAttribute(sizes.get(properties), value, emitNamed);
  });
}

Attribute makeSizesAttribute(const SegmentSizes &sizes, PYXOContext *context, const void *properties) {
  return Builder(context).getDenseI32ArrayAttr(sizes.get(properties));
}

/// Calls `visit` for the segment sizes of operands and for those of results, if the class has them.
template <class Visit>
void forEachSizes(const PropertyTable &table, const Visit &visit) {
  if (table.operandSizes.count)
    visit(table.operandSizes, operandSizesName);
  if (table.resultSizes.count)
    visit(table.resultSizes, resultSizesName);
}

}  // namespace

// The lenient conversion: keys that the table doesn't know are ignored, and missing attributes or
// sizes keep their values. Fields are written one after another, so those set before an error stay
// changed. The value must be a dictionary even if there is no table.
LogicalResult setPropertiesFromAttr(const PropertyTable *table, void *properties, Attribute value,
                                    EmitErrorFn emitError) {
  DictionaryAttr dictionary = dyn_cast<DictionaryAttr>(value);
  if (!dictionary)
    return reportNoDictionary(emitError);
  if (!table)
    return success();

  for (const AttributeField &field : table->attributes)
    if (Attribute entry = dictionary.get(field.name))
      if (failed(setAttribute(field, properties, entry, emitError)))
        return failure();
  if (failed(setSizes(table->operandSizes, operandSizesName, properties, dictionary, emitError)) ||
      failed(setSizes(table->resultSizes, resultSizesName, properties, dictionary, emitError)))
    return failure();
  for (const PropertyField &field : table->properties) {
    if (Attribute entry = dictionary.get(field.name)) {
      if (failed(setProperty(field, properties, entry, emitError)))
        return failure();
    } else if (field.setDefault) {
      // Unlike a missing attribute, a missing property is reset to its default, if it has one.
      field.setDefault(fieldOf(properties, field.offset));
    }
  }
  return success();
}

// The strict conversion, for a dictionary that comes from text. It takes the fields listed in
// `table->dictionary`, fails if a required one is missing, and rejects keys that aren't in that
// list.
LogicalResult setPropertiesFromParsedAttr(const PropertyTable *table, void *properties, Attribute value,
                                          EmitErrorFn emitError) {
  DictionaryAttr dictionary = dyn_cast<DictionaryAttr>(value);
  if (!dictionary)
    return reportNoDictionary(emitError);

  // Collects the accepted names for the check at the end. Without a table it stays empty, so an
  // empty dictionary succeeds and one with entries fails.
  dosk::SmallVector<StringRef> known;
  for (uint8_t number : table ? table->dictionary : dosk::ArrayRef<uint8_t>()) {
    const AttributeField *attribute =
        number < table->attributes.size() ? &table->attributes[number] : nullptr;
    // Numbers run through the attributes first and then through the properties. With 3 attributes,
    // number 1 is `attributes[1]` and number 4 is `properties[1]`.
    const PropertyField *property =
        attribute ? nullptr : &table->properties[number - table->attributes.size()];
    StringRef name = attribute ? attribute->name : property->name;
    known.push_back(name);

    Attribute entry = dictionary.get(name);
    if (!entry) {
      // A property is required if it has no default. A missing entry that isn't required leaves
      // the field untouched; the default isn't applied here.
      bool isRequired = attribute ? attribute->presence == Presence::Required : !property->setDefault;
      if (!isRequired)
        continue;
      return emitOptionalError(emitError, "expected key entry for ", name,
                               " in DictionaryAttr to set Properties.");
    }
    if (failed(attribute ? setAttribute(*attribute, properties, entry, emitError)
                         : setProperty(*property, properties, entry, emitError)))
      return failure();
  }

  for (NamedAttribute entry : dictionary.getValue()) {
    if (std::find(known.begin(), known.end(), entry.getName().getValue()) != known.end())
      continue;
    return emitOptionalError(emitError, "unknown key '", entry.getName().getValue(),
                             "' when parsing properties dictionary");
  }
  return success();
}

// Builds a dictionary with the names that `setPropertiesFromAttr` looks up. Unset attributes are
// left out, but properties are added even if they equal their default. If nothing was added, the
// result is a null attribute and not an empty dictionary.
Attribute getPropertiesAsAttr(const PropertyTable *table, PYXOContext *context, const void *properties) {
  if (!table)
    return Attribute();
  NamedAttrList attributes;
  populateInherentAttrs(table, context, properties, attributes);
  for (const PropertyField &field : table->properties)
    attributes.append(StringAttr::get(context, field.name),
                      field.kind->toAttribute(context, fieldOf(properties, field.offset)));
  return attributes.empty() ? Attribute() : attributes.getDictionary(context);
}

dosk::hash_code computePropertiesHash(const PropertyTable *table, const void *properties) {
  dosk::hash_code hash = dosk::hash_combine();
  if (!table)
    return hash;
  // Unset attributes are hashed as null rather than skipped, so that a value counts together with
  // its position among the fields.
  for (const AttributeField &field : table->attributes)
    hash = dosk::hash_append(hash, getAttribute(field, properties));
  forEachSizes(*table, [&](const SegmentSizes &sizes, const SizesName &) {
    hash = dosk::hash_append(hash, dosk::hash_combine_range(sizes.get(properties)));
  });
  for (const PropertyField &field : table->properties)
    hash = dosk::hash_append(hash, field.kind->hash(fieldOf(properties, field.offset)));
  return hash;
}

void populateDefaultProperties(const PropertyTable *table, PYXOContext *context, void *properties) {
  if (!table)
    return;
  Builder builder(context);
  // Fills in attributes that are still null and keeps those already set. Defaults of the fields in
  // `table->properties` aren't applied here.
  for (const AttributeField &field : table->attributes)
    if (field.makeDefault && !getAttribute(field, properties))
      field.attributeClass->set(fieldOf(properties, field.offset), field.makeDefault(builder));
}

// There are two kinds of empty result: `nullopt` means that the name is neither an attribute in
// the table nor segment sizes of this class, while a null attribute means that the name is known
// but unset. Names from `table->properties` also give `nullopt`.
std::optional<Attribute> getInherentAttr(const PropertyTable *table, PYXOContext *context,
                                         const void *properties, StringRef name) {
  if (!table)
    return std::nullopt;
  for (const AttributeField &field : table->attributes)
    if (field.name == name)
      return getAttribute(field, properties);
  std::optional<Attribute> result;
  forEachSizes(*table, [&](const SegmentSizes &sizes, const SizesName &sizesName) {
    if (sizesName.matches(name))
      result = makeSizesAttribute(sizes, context, properties);
  });
  return result;
}

// Returns whether the name belongs to the table, not whether the value was suitable.
bool setInherentAttr(const PropertyTable *table, void *properties, StringRef name, Attribute value) {
  if (!table)
    return false;
  for (const AttributeField &field : table->attributes) {
    if (field.name != name)
      continue;
    field.attributeClass->set(fieldOf(properties, field.offset), value);
    return true;
  }
  bool isFound = false;
  forEachSizes(*table, [&](const SegmentSizes &sizes, const SizesName &sizesName) {
    if (!sizesName.matches(name))
      return;
    isFound = true;
    auto array = dyn_cast<DenseI32ArrayAttr>(value);
    // The sizes have a fixed length, so an array is copied if it has exactly `count` elements. For
    // 3 sizes, an array of 2 changes nothing, though the name still counts as found.
    if (array && array.asArrayRef().size() == sizes.count)
      std::copy(array.asArrayRef().begin(), array.asArrayRef().end(), sizes.get(properties).begin());
  });
  return isFound;
}

void populateInherentAttrs(const PropertyTable *table, PYXOContext *context, const void *properties,
                           NamedAttrList &attributes) {
  if (!table)
    return;
  for (const AttributeField &field : table->attributes)
    if (Attribute value = getAttribute(field, properties))
      attributes.append(StringAttr::get(context, field.name), value);
  // Sizes have no unset state, so they are added whenever the class has them, under the current
  // name even if they were set under the older one.
  forEachSizes(*table, [&](const SegmentSizes &sizes, const SizesName &name) {
    attributes.append(StringAttr::get(context, name.current), makeSizesAttribute(sizes, context, properties));
  });
}

// Checks attributes in a list, not those stored in properties. A missing attribute passes, as does
// one whose field has no constraint.
LogicalResult verifyInherentAttrs(const PropertyTable *table, const NamedAttrList &attributes,
                                  EmitErrorFn emitError) {
  if (!table)
    return success();
  for (const AttributeField &field : table->attributes) {
    // Checks all entries with the name: a text may contain an attribute in its form, and again in its
    // dictionary.
    auto isWrong = [&](NamedAttribute entry) {
      return entry.getName().getValue() == field.name && !field.constraint->accepts(entry.getValue());
    };
    if (field.constraint && std::any_of(attributes.begin(), attributes.end(), isWrong))
      return emitOptionalError(emitError, "attribute '", field.name,
                               "' failed to satisfy constraint: ", field.constraint->summary);
  }
  return success();
}

bool hasSegmentSizes(const PropertyTable &table, StringRef name) {
  bool isFound = false;
  // Accumulates with `|=`, because a later visit for the result sizes must not erase a match with
  // the operand sizes.
  forEachSizes(table, [&](const SegmentSizes &, const SizesName &own) { isFound |= own.matches(name); });
  return isFound;
}

namespace {

/// Up to this format version, files contain segment sizes as attributes.
constexpr uint64_t lastVersionWithSizesAsAttributes = 5;

// The format version decides the encoding: version 5 holds a dense array attribute, version 6 a
// sparse array. `writeProperties` makes the same choice.
LogicalResult readSizes(const SegmentSizes &sizes, DialectBytecodeReader &reader, void *properties) {
  dosk::MutableArrayRef<int32_t> values = sizes.get(properties);
  if (reader.formatVersion() > lastVersionWithSizesAsAttributes)
    return reader.readSparseArray(values);
  DenseI32ArrayAttr attribute;
  if (failed(reader.readAttribute(attribute)))
    return failure();
  // A longer array would be copied past the end of the field. A shorter one is accepted: with 3
  // sizes, an array of 2 sets the first two and leaves the third as it was.
  if (attribute.asArrayRef().size() > values.size())
    return reader.emitError("size mismatch for operand/result_segment_size");
  std::copy(attribute.asArrayRef().begin(), attribute.asArrayRef().end(), values.begin());
  return success();
}

}  // namespace

LogicalResult readProperties(const PropertyTable &table, DialectBytecodeReader &reader, void *properties) {
  for (const AttributeField &field : table.attributes)
    if (failed(field.attributeClass->read(reader, fieldOf(properties, field.offset),
                                          field.presence != Presence::Required)))
      return failure();
  // The callback can't return from this function, so it records failure in a flag. Once the
  // operand sizes fail, `&&` keeps the result sizes from being read from a wrong position.
  bool hasSizes = true;
  forEachSizes(table, [&](const SegmentSizes &sizes, const SizesName &) {
    hasSizes = hasSizes && succeeded(readSizes(sizes, reader, properties));
  });
  if (!hasSizes)
    return failure();
  for (const PropertyField &field : table.properties)
    if (failed(field.kind->read(reader, fieldOf(properties, field.offset))))
      return failure();
  return success();
}

// The order of the groups, and of the fields in them, is the format. Changing it here or in the
// table without the same change for `readProperties` makes fields be read as their neighbours.
void writeProperties(const PropertyTable &table, PYXOContext *context, DialectBytecodeWriter &writer,
                     const void *properties) {
  for (const AttributeField &field : table.attributes)
    writer.writeAttribute(getAttribute(field, properties));
  forEachSizes(table, [&](const SegmentSizes &sizes, const SizesName &) {
    dosk::ArrayRef<int32_t> values = sizes.get(properties);
    // Depends on the version being written, so that output for an older format keeps the encoding
    // that `readSizes` expects there.
    if (writer.formatVersion() > lastVersionWithSizesAsAttributes)
      writer.writeSparseArray(values);
    else
      writer.writeAttribute(Builder(context).getDenseI32ArrayAttr(values));
  });
  for (const PropertyField &field : table.properties)
    field.kind->write(writer, context, fieldOf(properties, field.offset));
}

}  // namespace pyxo
