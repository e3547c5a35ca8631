// What the flat API costs beside plain protobuf, on an answer of the database proxy with
// as many rows as the benchmark's argument says.
#include <benchmark/benchmark.h>

#include <string>

#include "message4c.h"
#include "morvento.1000.2000.pb.h"
#include "zodori.pb.h"

using zodori::ZodoriMessage;
using zodori::morvento::execute_sql_response;

namespace {

ZodoriMessage Answer(int64_t rows) {
  const std::string session = "0b5b6ef2-8d6e-4e57-9d2b-7b1c2f0f6a11";
  ZodoriMessage envelope;
  NewMessage(&envelope, 1024, session, zodori::morvento::EXECUTE_SQL_RESPONSE, 3, false, 7, 0,
             nullptr, nullptr, nullptr);
  auto* answer = envelope.mutable_body()->MutableExtension(execute_sql_response);
  answer->mutable_rc()->set_retcode(0);
  for (int64_t row = 0; row < rows; ++row) {
    auto* columns = answer->add_rows();
    columns->add_column(std::to_string(row));
    columns->add_column("a name of middling length");
    columns->add_column("1700000000");
  }
  return envelope;
}

void EncodeProtobuf(benchmark::State& state) {
  const ZodoriMessage envelope = Answer(state.range(0));
  std::string buffer(envelope.ByteSizeLong(), '\0');
  for (auto _ : state) {
    benchmark::DoNotOptimize(envelope.SerializeToArray(buffer.data(), buffer.size()));
  }
}

void EncodeParcel(benchmark::State& state) {
  const ZodoriMessage envelope = Answer(state.range(0));
  std::string buffer(envelope.ByteSizeLong() + 4, '\0');
  char* target = buffer.data();
  for (auto _ : state) {
    benchmark::DoNotOptimize(EncodeMessage(&envelope, &target, buffer.size()));
  }
}

void DecodeProtobuf(benchmark::State& state) {
  const std::string bytes = Answer(state.range(0)).SerializeAsString();
  ZodoriMessage envelope;
  for (auto _ : state) {
    benchmark::DoNotOptimize(envelope.ParseFromArray(bytes.data(), bytes.size()));
  }
}

void DecodeParcel(benchmark::State& state) {
  const ZodoriMessage answer = Answer(state.range(0));
  char* frame = nullptr;
  const int size = EncodeMessage(&answer, &frame, 0);
  ZodoriMessage envelope;
  ZodoriMessage* target = &envelope;
  for (auto _ : state) benchmark::DoNotOptimize(DecodeMessage(&target, frame, size));
  FreeBuffer(frame);
}

void ReadProtobuf(benchmark::State& state) {
  const ZodoriMessage envelope = Answer(1);
  for (auto _ : state) {
    std::string value = envelope.body().GetExtension(execute_sql_response).rows(0).column(1);
    benchmark::DoNotOptimize(value);
  }
}

void ReadParcel(benchmark::State& state) {
  const ZodoriMessage envelope = Answer(1);
  for (auto _ : state) {
    char* value = nullptr;
    uint32_t length = 0;
    GetFieldValueByFullName(&envelope, "body.execute_sql_response.rows.0.column.1", &value,
                            &length);
    benchmark::DoNotOptimize(value);
    FreeBuffer(value);
  }
}

void WriteProtobuf(benchmark::State& state) {
  ZodoriMessage envelope = Answer(1);
  for (auto _ : state) {
    envelope.mutable_body()->MutableExtension(execute_sql_response)->set_insert_id(42);
    benchmark::DoNotOptimize(envelope);
  }
}

void WriteParcel(benchmark::State& state) {
  const auto write = [](ZodoriMessage& envelope) {
    SetFieldValueByFullName(&envelope, "body.execute_sql_response.insert_id", "42", 2);
  };
  ZodoriMessage envelope = Answer(1);
  write(envelope);  // the process's first lookup of an extension takes far longer
  for (auto _ : state) {
    write(envelope);
    benchmark::DoNotOptimize(envelope);
  }
}

BENCHMARK(EncodeProtobuf)->Arg(1)->Arg(100);
BENCHMARK(EncodeParcel)->Arg(1)->Arg(100);
BENCHMARK(DecodeProtobuf)->Arg(1)->Arg(100);
BENCHMARK(DecodeParcel)->Arg(1)->Arg(100);
BENCHMARK(ReadProtobuf);
BENCHMARK(ReadParcel);
BENCHMARK(WriteProtobuf);
BENCHMARK(WriteParcel);

}  // namespace

BENCHMARK_MAIN();
